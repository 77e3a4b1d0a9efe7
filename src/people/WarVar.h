#pragma once
#include <map>

#include "game/GlobalVar.h"

// The camps of a camp battle, as its server told them.
namespace WarVar {
enum Camp { WAR_DEFAULT, WAR_XIAN, WAR_MO };
inline std::map<Int64, int>& dicCamps = GlobalVar::fresh<std::map<Int64, int>>();
inline int& myCamp = GlobalVar::fresh<int>(WAR_DEFAULT);

inline int getCamp(Int64 player) {
  auto found = dicCamps.find(player);
  return found == dicCamps.end() ? int(WAR_DEFAULT) : found->second;
}
inline bool inMyCamp(Int64 player) { return getCamp(player) == myCamp; }
}  // namespace WarVar
