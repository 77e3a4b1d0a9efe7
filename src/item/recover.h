#pragma once
#include <vector>

#include "base/EventControl.h"
#include "item/ItemAt.h"

namespace EventControl {
// Equipment that goes back for experience, wherever it lies, and how much that is.
inline constexpr Event<std::vector<ItemAt>, int> recover_equ{"recover_equ"};
}  // namespace EventControl
