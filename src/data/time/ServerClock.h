#pragma once
#include <cstdint>

// The server's clock, as last told and run on by this device's. Two readings: differences with times that the
// server states (mail, countdowns, sales) are taken from now(); what a calendar shows is read from
// calendar(), which is ahead of it by the eight hours of the server's zone, so that its fields in UTC are the
// server's local ones.
namespace ServerClock {
inline constexpr int64_t zone = 8 * 3600 * 1000;

void set(int64_t milliseconds);  // since 1970, in UTC
// The same of a whole second that was under way for a while: the clock is never set back for that, or
// countdowns would show a second twice.
void follow(int64_t milliseconds);
void reset();  // the device's clock stands in until the server's next word

int64_t now();
int64_t calendar();

// The frame cipher's key: the time as last told, without running on; 0 when nothing was. Each sign-in begins
// without one, but the clock runs on: many a phone's own is wrong, and would open and close everything.
int32_t lastSeconds();
void dropKey();
}  // namespace ServerClock
