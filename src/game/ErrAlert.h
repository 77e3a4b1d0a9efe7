#pragma once
#include "base/EventControl.h"
#include "data/ErrorUtil.h"

namespace EventControl {
inline constexpr Event<std::string> notice{"notice"};  // a short text floats above the windows
}

// Tells the player something short: a refusal of the server, a condition that is not met.
namespace ErrAlert {
inline void Alert(const std::string& text) { SendEvent(EventControl::notice, text); }
inline void AlertCode(int code) { Alert(ErrorUtil::get(code)); }
}  // namespace ErrAlert
