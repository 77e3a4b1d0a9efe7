// People who have something to do for whoever comes, every day.
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "quest/Daily.h"
#include "quest/TaskDataManager.h"

namespace {

void talk(int npc, int kind, int overForToday) {
  for (const TaskTrackItemVO& task : TaskDataManager::getTaskType(kind))
    if (task.tState > TaskConfig::UNACCEPT && (task.acceptid() == npc || task.completeid() == npc))
      return UIopenManager::Open({.type = "npc_renwu",
                                  .action = MenuParams::OPEN,
                                  .tag = Value::object({{"npcid", npc}, {"tid", task.tID}}),
                                  .actor = {uint32_t(npc)}});
  ErrAlert::AlertCode(overForToday);
}

constexpr int captain = 6, foreman = 366;
const Feature feature = Feature()
                            .npc(captain,
                                 [](int npc) {
                                   constexpr int noMoreSlips = 21085;
                                   talk(npc, TaskConfig::T_routine, noMoreSlips);
                                 })
                            .npc(foreman, [](int npc) {
                              constexpr int noMoreWork = -2722;
                              talk(npc, TaskConfig::T_loop, noMoreWork);
                            });

}  // namespace
