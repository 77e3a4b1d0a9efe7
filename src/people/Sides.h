#pragma once
#include <map>

#include "game/GlobalVar.h"

// Guilds that stand by the own character and guilds that do not. Whoever keeps the guild fills them.
namespace Sides {
using Since = std::map<Int64, int>;  // by guild, in seconds
inline Since& allies = GlobalVar::fresh<Since>();
inline Since& enemies = GlobalVar::fresh<Since>();
}  // namespace Sides
