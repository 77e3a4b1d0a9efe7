#pragma once
#include "base/EventControl.h"

namespace EventControl {
// The server says that the own character has earned something while he was away, and lets him stand until
// that is taken.
inline constexpr Event<> awayTold{"awayTold"};
}  // namespace EventControl
