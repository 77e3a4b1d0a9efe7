#pragma once
#include "base/EventControl.h"

namespace EventControl {
// The buttons in the upper right corner are all there, or only those that always are.
inline constexpr Event<bool> MObileHideRightUp{"MObileHideRightUp"};
}  // namespace EventControl
