#pragma once
#include "engine/Node3D.h"

// Turns places of the world into places on the screen. x runs from 0 at the left edge to the width, y from 0
// at the upper edge down to -height; z never moves anything on the screen, and is seen from -100000 to
// 300000. Maps scroll by moving layers, never the camera, which is no part of the scene.
class Camera3D : public Node3D {
 public:
  Camera3D();

  int width() const { return width_; }  // of what it shows, in units of the world
  int height() const { return height_; }
  void resize(int width, int height);

  const Matrix4& view() const { return view_; }  // from the world to the camera
  const Matrix4& projection() const { return projection_; }
  const Matrix4& viewProjection() const { return viewProjection_; }  // both, as of the last frame

  void update();  // by the renderer

 private:
  int width_ = 0, height_ = 0;
  int viewVersion_ = -1;  // the worldVersion() that went into the view; -1: compute again
  Matrix4 view_, projection_, viewProjection_;
};
