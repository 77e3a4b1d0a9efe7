#pragma once
#include "world/Shibei.h"

// Which chiefs of other scenes are away, for whoever thinks of going there.
namespace Away {
inline constexpr Event<int> askChiefs{"askChiefs"};                                   // who of that scene?
inline constexpr Event<int> updateMaYaBossData{"updateMaYaBossData"};                 // that is known now
inline auto& chiefs = GlobalVar::fresh<std::map<int, std::vector<Elites::Chief>>>();  // by scene
}  // namespace Away
