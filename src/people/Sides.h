#pragma once
#include <set>

#include "game/GlobalVar.h"

// Who stands by the own character and who does not: guilds by their ids, and the players of its team. Whoever
// keeps the guild and the team fills them.
namespace Sides {
inline std::set<Int64>& allies = GlobalVar::fresh<std::set<Int64>>();
inline std::set<Int64>& enemies = GlobalVar::fresh<std::set<Int64>>();
inline std::set<Int64>& team = GlobalVar::fresh<std::set<Int64>>();
}  // namespace Sides
