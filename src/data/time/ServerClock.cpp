#include "data/time/ServerClock.h"

#include "base/Clock.h"

namespace {
int64_t told = 0, toldAt = 0;
}  // namespace

void ServerClock::set(int64_t milliseconds) {
  told = milliseconds;
  toldAt = Clock::now();
}
void ServerClock::reset() { told = 0; }

int64_t ServerClock::now() { return told ? told + Clock::now() - toldAt : Clock::wall(); }
int64_t ServerClock::calendar() { return now() + zone; }
int32_t ServerClock::lastSeconds() { return int32_t(told / 1000); }
