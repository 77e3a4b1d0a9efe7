#pragma once
#include <map>
#include <string>

#include "data/text/ErrorUtil.h"
#include "game/GlobalVar.h"

// Who stands with whom in battles, as their servers told it.
namespace WarVar {
enum class Phase { waits, fights, over };  // of a battle
inline const std::string& nameOf(Phase phase) { return ErrorUtil::getArray("battle.phases")[size_t(phase)]; }

enum Camp { WAR_DEFAULT, WAR_XIAN, WAR_MO };
inline std::map<Int64, int>& dicCamps = GlobalVar::fresh<std::map<Int64, int>>();
inline int& myCamp = GlobalVar::fresh<int>(WAR_DEFAULT);
inline std::map<Int64, int>& teams = GlobalVar::fresh<std::map<Int64, int>>();  // across servers, by number
inline std::string& strongest = GlobalVar::fresh<std::string>();  // there, the name of who has won most

inline int getCamp(Int64 player) {
  auto found = dicCamps.find(player);
  return found == dicCamps.end() ? int(WAR_DEFAULT) : found->second;
}
inline bool inMyCamp(Int64 player) { return getCamp(player) == myCamp; }
}  // namespace WarVar
