#include "engine/Camera3D.h"

namespace {
constexpr double nearest = -100000, depth = 400000;
}

Camera3D::Camera3D() {
  setZ(nearest);
  resize(400, 400);
}

void Camera3D::resize(int width, int height) {
  width_ = width, height_ = height;
  projection_ = Matrix4::scaling(2.0 / width, 2.0 / height, 1 / depth).then(Matrix4::translation(-1, 1, 0));
  viewVersion_ = -1;
}

void Camera3D::update() {
  if (viewVersion_ == worldVersion()) return;
  viewVersion_ = worldVersion();
  view_ = worldMatrix().inverse();
  viewProjection_ = view_.then(projection_);
}
