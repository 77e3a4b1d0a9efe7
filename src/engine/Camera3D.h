#pragma once
#include "engine/Node3D.h"

// Turns places of the world into places on the screen. It is a node, but no part of the scene:
// Instance3D::camera is the one that is looked through, and any other can take its place.
//
// This one sees in perspective: x to the right, y up, and z is the way that it looks.
class Camera3D : public Node3D {
 public:
  // With `is2d` it is flat: x and y run from the upper left corner, y downward, and `index2d` is how deep
  // (0 to 1) that lies behind what else is drawn.
  explicit Camera3D(int width = 400, int height = 400, bool is2d = false, double index2d = 0);

  int width() const { return width_; }  // of what it shows, in units of the world
  int height() const { return height_; }
  virtual void resize(int width, int height);

  // Other projections than its own, until the next resize(). The angle is in radians; all that lies between
  // the two depths is seen. A flat one is scaled and moved on the screen, which is 2 wide and high.
  void perspectiveFieldOfViewLH(double fieldOfViewY, double aspectRatio, double zNear, double zFar);
  void orthoLH(double width, double height, double zNear, double zFar, const Vector3& scale = {1, 1, 1},
               const Vector3& pos = {});

  const Matrix4& view() const { return view_; }  // from the world to the camera
  const Matrix4& projection() const { return projection_; }
  const Matrix4& viewProjection() const { return viewProjection_; }  // both, as of the last frame

  void update();  // by the renderer

 protected:
  int width_ = 0, height_ = 0;

 private:
  void project(const Matrix4& projection);

  const bool is2d_ = false;
  const double index2d_ = 0;
  int viewVersion_ = -1;  // the worldVersion() that went into the view; -1: compute again
  Matrix4 view_, projection_, viewProjection_;
};

// The game's own. x runs from 0 at the left edge to the width, y from 0 at the upper edge down to -height; z
// never moves anything on the screen, and is seen from -100000 to 300000. Maps scroll by moving layers, never
// the camera.
class EngineCamera3D : public Camera3D {
 public:
  EngineCamera3D();
  void resize(int width, int height) override;

  // Where that corner lies on the screen, which runs from -1 to 1. Others than -1 and 1 move all of the
  // picture, as when the earth shakes.
  double tx() const { return tx_; }
  double ty() const { return ty_; }
  void setTx(double tx) { tx_ = tx, resize(width_, height_); }
  void setTy(double ty) { ty_ = ty, resize(width_, height_); }

 private:
  double tx_ = -1, ty_ = 1;
};
