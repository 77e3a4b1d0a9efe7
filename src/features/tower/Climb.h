#pragma once
#include "base/EventControl.h"
#include "data/time/DateUtil.h"
#include "quest/Tower.h"
#include "widgets/Basebox.h"

// What the player wants of the tower.
constexpr const char* towerWindow = "ZiziRuviZi";
constexpr Event<int> s_tongtianjoin{"s_tongtianjoin"};        // that floor
constexpr Event<> s_tongtiannext{"s_tongtiannext"};           // the one above
constexpr Event<int> s_tongtiansaodang{"s_tongtiansaodang"};  // the rewards of all floors up to that one

// A floor gives more the first time, and twice that in the first days of a server.
inline bool countsTwice(int floor) {
  const Value& days = Tower::floor(floor)["double_award"];
  const int today = DateUtil::openday() + 1;
  return days.size() > 1 && today >= days[0].i() && today <= days[1].i();
}
inline Value firstPrizes(int floor) {
  const Value& first = Tower::floor(floor)["first_award"];
  Value counts = Value::list();
  for (const Value& count : first["award_num"]) counts.push(count.i() * (countsTwice(floor) ? 2 : 1));
  return Items::fitting(first["award_item"], counts);
}
