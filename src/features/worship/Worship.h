#pragma once
#include <algorithm>
#include <cmath>

#include "data/table/Definitions.h"

// The lord of the city in stone, before whom one bows or scoffs.
namespace Worship {
inline const Value& table() { return Definitions::getJson("activity_worship")[1]; }

// What one act gives at a step. It grows with the level of the whole server.
inline int amount(int step, int worldLevel) {
  double grown = std::ceil(table()["award_exp"].d() * std::clamp(worldLevel * 0.02 - 1, 1.0, 3.0));
  return int(grown / 100) * 100 * table()["freshen_double"][step].i();
}
}  // namespace Worship
