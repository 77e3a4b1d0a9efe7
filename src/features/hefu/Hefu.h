#pragma once
#include <algorithm>

#include "base/Value.h"
#include "data/time/DateUtil.h"
#include "game/JionPanel.h"

// What runs for some days after servers have merged, as the table "activity_hefu" says. Days count from 1.
struct MergedDays {
  int first = 0, last = 0;

  // With the fields `day`, its first, and `next`, how many there are.
  static MergedDays of(const Value& row) {
    return {row["day"].i(), row["day"].i() + std::max(row["next"].i(), 1) - 1};
  }
  // Of what the server lists, by the kind that it has there.
  static MergedDays told(int kind) {
    const Value& days =
        JionPanel::getOpenFunction(JionPanel::LUA_HEFU)["actionTime"]["action" + std::to_string(kind)];
    return {days[0].i(), days[0].i() + days[1].i() - 1};
  }
  int64_t left() const { return first ? DateUtil::isDaojishi(last) : 0; }  // seconds
  bool now() const { return DateUtil::openday() + 1 >= first && left() > 0; }
  std::string text() const {
    const std::string from = DateUtil::hefuOpen(first - 1);
    return first == last ? from : from + " -- " + DateUtil::hefuOpen(last - 1);
  }
};

// The entries of the hall, and the pages that they lead to.
namespace Hefu {
inline constexpr const char* window = "hefu";
enum Entry { sale = 1, firstSiege, lastSiege = 4, shop, recharge = 8101, star, ranking };
inline int kindOf(int entry) { return entry - recharge + 1; }  // as the server lists those
constexpr int sieges = -1;  // the page of all of them; it is told {id}, by which the table has them
}  // namespace Hefu
