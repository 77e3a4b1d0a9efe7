#pragma once
#include <vector>

#include "base/Value.h"

// The scheduled activity that runs now, or comes next.
namespace DateUtil {

// A record of the table "activity"; one that is still to come has the field `next`. None when nothing is
// planned until tomorrow night.
Value getBeingOpenActivityData();
Value nextActivityOpenData();

// What will open later today (0), or at any time tomorrow (1), ordered by `sort`.
std::vector<Value> getNoOpenActivityArray(int day = 0);

// The royal city is attacked on the day after a guild has applied for it.
bool applyTiem(int day = 0);

}  // namespace DateUtil
