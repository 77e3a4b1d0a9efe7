#include "features/task/Meanwhile.h"

#include <algorithm>

#include "data/table/Tables.h"
#include "data/time/DateUtil.h"
#include "game/UserData.h"
#include "quest/Daily.h"
#include "quest/TaskDataManager.h"
#include "quest/Ways.h"
#include "world/Supplies.h"

namespace {

constexpr std::string_view hunting = "kill";  // is never over

const Value& deed() {
  const Value* next = nullptr;
  for (const Value& row : Definitions::getHuoyue("active")) {
    if (!row.has("until") || own().lvl < row["level"].i() || DateUtil::openday() < row["kaifu"].i() ||
        !leadsSomewhere(row["npc"].s()))
      continue;
    const bool always = row["deed"].text() == hunting;
    auto told = Daily::prestigeVO->taskData.find(row["id"].i());
    if (!always && told != Daily::prestigeVO->taskData.end() && told->second < 0) continue;
    auto order = [](const Value& one) { return std::pair(one["deed"].text() == hunting, one["sort"].i()); };
    if (!next || order(row) < order(*next)) next = &row;
  }
  static const Value none;
  return next ? *next : none;
}

}  // namespace

bool Meanwhile::waits(const TaskTrackItemVO& quest) {
  return quest.typeindex() == TaskConfig::T_truck && quest.tState == TaskConfig::UNACCEPT && !deed().none();
}

std::string Meanwhile::words() { return deed()["until"].s(); }

void Meanwhile::go() {
  const Value& next = deed();
  const std::string kind = next["deed"].s();
  if (auto beast = kind == hunting ? prey() : TaskUtil::Route())
    return SendEvent(EventControl::player_automove, *beast);
  for (auto& [number, tasks] : TaskDataManager::all())
    for (const TaskTrackItemVO& task : tasks)  // he is about it
      if (task.tState >= TaskConfig::ACCEPTED && TaskConfig::getTaskFileName(task.tID) == kind)
        return SendEvent(EventControl::exeTruckTask, task.tID);
  TaskUtil::go(next["npc"].s(), false);
}
