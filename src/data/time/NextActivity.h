#pragma once
#include <vector>

#include "base/Value.h"

// When the activities of the calendar, the table "activity", take place. Windows, icons and reminders ask
// here.
namespace DateUtil {

enum ActivityState { runs, opensLater, isOver, notToday };
ActivityState stateOf(const Value& activity);
// By its weekdays, today or in so many days; chiefs come in the first days of a server only, and sieges by
// their own rules.
bool takesPlace(const Value& activity, int day = 0);

// A record of the table "activity", of those that fit; one that is still to come has the field `next`. None
// when nothing is planned until tomorrow night.
using Fits = bool (*)(const Value& activity);
Value getBeingOpenActivityData(Fits fits = nullptr);
Value nextActivityOpenData(Fits fits = nullptr);

// What will open later today (0), or at any time tomorrow (1), ordered by `sort`.
std::vector<Value> getNoOpenActivityArray(int day = 0);

// The royal city is attacked on the day after a guild has applied for it.
bool applyTiem(int day = 0);

}  // namespace DateUtil
