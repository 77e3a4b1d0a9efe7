#pragma once
#include "item/UseItem.h"

namespace EventControl {
inline constexpr Event<> r_addequip{"r_addequip"};  // what was to be worn is, or cannot be
}  // namespace EventControl
