#pragma once
#include <string>
#include <vector>

#include "base/Geometry.h"
#include "base/Int64.h"

namespace Utils {

// The key of an actor among all actors; `type` is AnKind::getType of its kind.
inline std::string getThingId(int type, Int64 id) { return std::to_string(type) + "_" + id.toString(); }

// The part of a square between two directions, as a polygon: what is left of a cool-down. Degrees, clockwise
// from the right; -90 is up.
std::vector<Point> drawCD(Point centre, double width, double startAngle, double endAngle);

}  // namespace Utils
