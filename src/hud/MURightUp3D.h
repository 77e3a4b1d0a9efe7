#pragma once
#include "base/EventControl.h"

namespace EventControl {
// The buttons in the upper right corner are all there, or only those that always are.
inline constexpr Event<bool> MObileHideRightUp{"MObileHideRightUp"};
}  // namespace EventControl

// Whoever is aimed at is told of there, beside those that stay: a part of the screen's width, and units.
namespace TargetPlace {
constexpr double left = .35, width = 400;
}
