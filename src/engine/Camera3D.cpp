#include "engine/Camera3D.h"

#include <cmath>
#include <numbers>

namespace {
constexpr double far = 400000;
}

void Camera3D::resize(int width, int height) {
  width_ = width, height_ = height;
  perspectiveFieldOfViewLH(std::numbers::pi / 4, height ? double(width) / height : 1, 0.1, far);
}

void Camera3D::perspectiveFieldOfViewLH(double fieldOfViewY, double aspectRatio, double zNear, double zFar) {
  double f = 1 / std::tan(fieldOfViewY / 2);
  Matrix4 p;
  p.m = {float(f / aspectRatio),
         0,
         0,
         0,
         0,
         float(f),
         0,
         0,
         0,
         0,
         float(zFar / (zFar - zNear)),
         1,
         0,
         0,
         float(zNear * zFar / (zNear - zFar)),
         0};
  setProjection(p);
}

void Camera3D::setProjection(const Matrix4& projection) {
  projection_ = projection;
  viewVersion_ = -1;
}

void EngineCamera3D::resize(int width, int height) {
  width_ = width, height_ = height;
  Matrix4 ortho = Matrix4::scaling(2.0 / width, 2.0 / height, 1 / far);
  setProjection(ortho.then(Matrix4::translation(-1, 1, 0)));
}
