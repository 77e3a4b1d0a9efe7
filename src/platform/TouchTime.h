#pragma once
#include "base/Clock.h"

// When the finger did what is heard of now. After a long frame several touches are heard of at once, however
// far apart they were.
namespace TouchTime {
inline int ago = 0;  // milliseconds that the touch has waited
inline int64_t now() { return Clock::now() - ago; }
}  // namespace TouchTime
