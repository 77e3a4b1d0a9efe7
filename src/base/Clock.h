#pragma once
#include <cstdint>

// The one clock. Everything that measures or waits asks here, so a test can set the time by hand.
namespace Clock {

int64_t now();   // milliseconds since the program started; never goes back
int64_t wall();  // milliseconds since 1970 in UTC, as this device believes

// From the first call on, time stands still and moves only by these. For tests.
void set(int64_t now);
void advance(int64_t milliseconds);  // both
void run();                          // back to the real time

}  // namespace Clock
