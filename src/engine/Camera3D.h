#pragma once
#include "engine/Node3D.h"

// Turns places of the world into places on the screen. It is no part of the scene; it stands for itself.
class Camera3D : public Node3D {
 public:
  Camera3D(int width = 0, int height = 0) { Camera3D::resize(width, height); }

  int width() const { return width_; }  // of what it shows, in units of the world
  int height() const { return height_; }
  virtual void resize(int width, int height);  // a perspective that looks along z

  // Left-handed, with depth 0 to 1. The angle in radians.
  void perspectiveFieldOfViewLH(double fieldOfViewY, double aspectRatio, double zNear, double zFar);

  const Matrix4& view() const { return view_; }  // from the world to the camera
  const Matrix4& projection() const { return projection_; }
  const Matrix4& viewProjection() const { return viewProjection_; }  // both, as of the last frame

 protected:
  void setProjection(const Matrix4& projection);
  int width_ = 0, height_ = 0;

 private:
  friend class BasicDoTransform3D;
  int viewVersion_ = -1;  // the worldVersion() that went into the view; -1: compute again
  Matrix4 view_, projection_, viewProjection_;
};

// The game's camera. x runs from 0 at the left edge of the screen to the width, y from 0 at the upper edge
// down to -height; z never moves anything on the screen. Maps scroll by moving layers, never the camera.
class EngineCamera3D : public Camera3D {
 public:
  EngineCamera3D() { EngineCamera3D::resize(400, 400); }
  void resize(int width, int height) override;
};
