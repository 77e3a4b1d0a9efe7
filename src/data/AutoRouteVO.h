#pragma once
#include <optional>

#include "base/Geometry.h"

// Where a route leads, or one step of it.
struct AutoRouteVO {
  int sceneId = -1;
  int thingId = -1;  // whom it is about, 0 nobody, -1 any monster, 100 the follower of the client
  std::optional<Point> cell;
  int exitId = -1;  // above 0: a step through the exit to this scene
};
