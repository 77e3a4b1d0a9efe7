#include "base/Clock.h"

#include <chrono>
#include <optional>

namespace {
std::optional<int64_t> fixedNow, fixedWall;

template <class RealClock>
int64_t milliseconds() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(RealClock::now().time_since_epoch()).count();
}
const int64_t start = milliseconds<std::chrono::steady_clock>();
}  // namespace

int64_t Clock::now() { return fixedNow ? *fixedNow : milliseconds<std::chrono::steady_clock>() - start; }
int64_t Clock::wall() { return fixedWall ? *fixedWall : milliseconds<std::chrono::system_clock>(); }

void Clock::set(int64_t now) {
  fixedWall = wall();
  fixedNow = now;
}
void Clock::advance(int64_t ms) {
  fixedWall = wall() + ms;
  fixedNow = now() + ms;
}
void Clock::run() {
  fixedNow.reset();
  fixedWall.reset();
}
