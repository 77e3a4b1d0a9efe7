#pragma once
#include <map>
#include <set>

#include "game/GlobalVar.h"

// Who stands by the own character and who does not: guilds by their ids, and the players of its team. Whoever
// keeps the guild and the team fills them.
namespace Sides {
using Since = std::map<Int64, int>;  // by guild, in seconds
inline Since& allies = GlobalVar::fresh<Since>();
inline Since& enemies = GlobalVar::fresh<Since>();
inline std::set<Int64>& team = GlobalVar::fresh<std::set<Int64>>();
}  // namespace Sides
