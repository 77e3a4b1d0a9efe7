#pragma once
#include <map>
#include <vector>

#include "base/EventControl.h"
#include "game/GlobalVar.h"

// Which chiefs of other scenes are away, for whoever thinks of going there.
namespace Away {
inline constexpr Event<int> askChiefs{"askChiefs"};                    // who of that scene?
inline constexpr Event<int> updateMaYaBossData{"updateMaYaBossData"};  // that is known now

struct Chief {
  int mid;
  int64_t back;  // by the clock; not later than now: he is there
};
inline auto& chiefs = GlobalVar::fresh<std::map<int, std::vector<Chief>>>();  // by scene
}  // namespace Away
