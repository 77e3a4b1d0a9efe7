#pragma once
#include "game/UIopenManager.h"
#include "widgets/Awards.h"

// What everybody gets once, for whatever he buys first.
namespace FirstGift {
constexpr int activity = 1007;

inline int state() {  // Awards::State
  const std::vector<int>& states = Awards::getAwardData(activity);
  return states.empty() ? Awards::later : states[0];
}
// Once it was taken, there is a gift for each day.
inline MenuParams window() {
  constexpr int ofToday = 1008;
  if (state() == Awards::taken) return {.type = "fuli", .index = ofToday, .action = MenuParams::OPEN};
  return {.type = "shouci", .action = MenuParams::OPEN};
}
}  // namespace FirstGift
