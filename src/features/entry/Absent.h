#pragma once
#include <vector>

#include "base/EventControl.h"

// Who lives in a place that one may go to, and until when he is away.
namespace Absent {

struct Chief {
  int mid;
  int64_t back;  // by the clock; not later than now: he is there
};
const std::vector<Chief>& of(int scene);                            // as last told
constexpr Event<int> ask{"askChiefs"}, told{"updateMaYaBossData"};  // of that scene

}  // namespace Absent
