// What the gallery shows of people who talk.
#include "quest/TaskDataManager.h"
#include "widgets/HallSample.h"

namespace {

void show(const std::string& window, const Value& tag) {
  own().lvl = 42;
  UIopenManager::Open({.type = window, .action = MenuParams::OPEN, .tag = tag});
}
void showQuest(int npc, int quest, int state) {
  TaskTrackItemVO task(quest, state);
  task.exeType = TaskConfig::U_ADD;
  TaskDataManager::updateTask(task);
  show("npc_renwu", Value::object({{"npcid", npc}, {"tid", quest}}));
}

const Gallery::Window thanks("npc_renwu", [] { showQuest(800500007, 100000008, TaskConfig::DELIVER); });
const Gallery::Window wants("talk-wants", [] { showQuest(800500014, 310000110, TaskConfig::ACCEPT); });
const Gallery::Window sells("npc_shangdian", [] { show("npc_shangdian", 800500001); });
const Gallery::Window drives("mobileNpcChuanSong", [] { show("mobileNpcChuanSong", 800500005); });
const Gallery::Window says("npc_hua", [] { show("npc_hua", 800500006); });
const Gallery::Window lets("renwu", [] { sampleTalk(353, 800500359); });
const Gallery::Window knows("talk-knows-dungeons", [] { sampleTalk(5, 800500013, own().lvl); });

}  // namespace
