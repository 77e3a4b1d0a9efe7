#pragma once
#include "base/EventControl.h"

namespace EventControl {
// A new day, a minute after midnight by the server's clock. Whoever counts or shows something daily asks the
// server anew.
inline constexpr Event<> zeroClear{"zeroClear"};
}  // namespace EventControl
