#pragma once
#include "base/Geometry.h"
#include "base/Ref.h"

// The actors of the scene.
class ThingSprite : public Counted {
 public:
  // Where the upper left corner of the map is on the screen, for all layers that move with it. The camera
  // sets it.
  Point offset() const { return offset_; }
  void setOffset(Point offset);

 private:
  Point offset_;
};
