#pragma once
#include "item/UseItem.h"

namespace EventControl {
inline constexpr Event<> r_addequip{"r_addequip"};               // what was to be worn is, or cannot be
inline constexpr Event<int> S_Tejieaddequip{"S_Tejieaddequip"};  // a special ring that is not in the bag
}  // namespace EventControl
