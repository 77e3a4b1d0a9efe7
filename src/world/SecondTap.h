#pragma once
#include <utility>

#include "base/Clock.h"

// A tap on the ground may be a mistake while the character fights or walks by itself. So the first tap only
// warns the player, and a second one counts while the player still remembers the warning.
class SecondTap {
 public:
  bool counts() {
    constexpr int remembers = 3000;  // milliseconds
    const int64_t before = std::exchange(last_, Clock::now());
    return before && last_ < before + remembers;
  }
  void forget() { last_ = 0; }

 private:
  int64_t last_ = 0;
};
