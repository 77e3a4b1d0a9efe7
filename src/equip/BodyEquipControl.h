#pragma once
#include "item/UseItem.h"

namespace EventControl {
inline constexpr Event<bool> r_addequip{"r_addequip"};           // whether what was to be worn is
inline constexpr Event<int> S_Tejieaddequip{"S_Tejieaddequip"};  // a special ring that is not in the bag
}  // namespace EventControl
