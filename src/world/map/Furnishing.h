#pragma once
#include <optional>
#include <vector>

#include "base/Geometry.h"
#include "data/record/ThingData.h"

// What the tables put into a scene: records for whoever keeps the actors, see ThingSprite.
namespace Furnishing {

struct Piece {
  Ref<ThingData> data;
  std::optional<Point> place = {};  // on the map, where that is not the middle of its cell
  double light = 0;                 // see Thing::setLight
};

std::vector<Piece> people(int scene);
std::vector<Piece> exits(int scene);    // to places that one knows
std::vector<Piece> things(int scene);   // signs, marks of safe zones, tablets of chiefs, doors of a maze
std::vector<Piece> effects(int scene);  // as the mood of the scene wants them

bool isHidden(const ThingData& data);  // in the current scene, at this hour

}  // namespace Furnishing
