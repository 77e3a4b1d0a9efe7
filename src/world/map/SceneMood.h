#pragma once
#include "base/EventControl.h"
#include "base/Value.h"

namespace EventControl {
inline constexpr Event<> sceneMood{"sceneMood"};  // places look otherwise from now on
}

// Days on which some places have another light, other weather and other lamps than the tables say. Whoever
// knows of such a day tells it:
//   {"scenes": [10100], "light": {"all": "#2a247090"}, "weather": "weather-lanterns", "lamps": "lamp-feast"}
namespace SceneMood {
const Value& of(int scene);  // none: it is as every day
void change(const Value& mood);
}  // namespace SceneMood
