#pragma once
#include "world/actor/ThingSprite.h"
#include "world/map/MapLayer.h"
#include "world/map/MapPoint.h"

// The camera. After everything has moved it brings what it follows to the middle of the screen, in each
// frame.
class MapMove : public Counted {
 public:
  MapMove(Ref<MapLayer> ground, Ref<ThingSprite> things);

  // Follows this from now on; with `buf` it gets there within 20 frames.
  void setThing(Ref<MapPoint> thing, bool buf = false);
  void MapDou();  // the ground shakes for half a second, where the player likes that

 private:
  void frame();
  void shake();

  const Ref<MapLayer> ground_;
  const Ref<ThingSprite> things_;
  Ref<MapPoint> thing_;
  Point start_;         // the offset when it turned to the thing
  int movingStep_ = 0;  // frames since then, 0 once it is there
  int shakes_ = 0;      // ticks that are left
};
