#include "quest/Daily.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "item/ItemDataManager.h"
#include "layout/meiribizuoUI.h"
#include "layout/meiribizuo_huoyueUI.h"
#include "layout/npc_renwuUI.h"
#include "quest/TaskDataManager.h"
#include "support/InGame.h"
#include "support/Screen.h"
#include "world/PlayerClick.h"

using namespace TaskConfig;

namespace {

constexpr int captain = 800500014, foreman = 800500021;

// Somebody who has come through the first chapter.
struct EveryDay : Screen, InGame {
  EveryDay() {
    me().set("lvl", 11);
    UserData::getInstance().data->lvl = 11;
    me().set("quests", Value::object());
    controls = Feature::enter();
    EXPECT_TRUE(until([] { return now(T_routine) && now(T_loop) && ItemDataManager::baglen(); }));
  }
  ~EveryDay() override {
    pass(500);
    GlobalVar::dispose();
  }

  Value me() { return realm->account("player")["roles"][0]; }
  static TaskDataManager::Found now(int kind) {
    auto all = TaskDataManager::getTaskType(kind);
    return all.empty() ? TaskDataManager::Found() : all[0];
  }
  static int state(int kind) { return now(kind) ? now(kind)->tState : 0; }

  // Talks to him and taps the one button.
  void talk(int npc) {
    SendEvent(EventControl::reachNpc, npc);
    ASSERT_TRUE(UIopenManager::isOpen("npc_renwu"));
    pass(500);
    tap(*dynamic_cast<npc_renwuUI&>(*UIopenManager::getDiaog("npc_renwu")).but_send);
  }
  void doIt(int npc, int kind) {
    ASSERT_TRUE(until([=] { return state(kind) == ACCEPT; }));
    talk(npc);
    ASSERT_TRUE(until([=] { return state(kind) == ACCEPTED && !UIopenManager::isOpen("npc_renwu"); }));
    int id = now(kind)->tID;
    Value(me()["quests"][id]).set("state", int(DELIVER));
    SendEvent(EventControl::settasktrckdata);  // nothing of it is lost when all is told anew
    TaskTrackItemVO ready(id, DELIVER);
    ready.exeType = U_UPD;
    TaskDataManager::updateTask(ready);
    int64_t gold = me()["money"]["gift"].l();
    talk(npc);
    ASSERT_TRUE(until([=] { return state(kind) != DELIVER; }));
    for (int i = 0; i < 100; ++i) Loop::step();
    EXPECT_EQ(me()["money"]["gift"].l() - gold,
              Definitions::getTask(id)["award"]["goods"]["award_num"][1].l());
  }

  std::vector<Ref<BaseControl>> controls;
};

}  // namespace

TEST_F(EveryDay, peopleHaveSomethingToDoUntilTheDayIsOver) {
  for (auto [npc, kind] : {std::pair(captain, T_routine), std::pair(foreman, T_loop)}) {
    for (int left = 5; left > 0; --left) doIt(npc, kind);
    EXPECT_TRUE(until([=] { return !now(kind); }));
    SendEvent(EventControl::reachNpc, npc);
    EXPECT_FALSE(UIopenManager::isOpen("npc_renwu"));
  }
  // All that gives points, and a lamp that is lit gives its reward once.
  EXPECT_TRUE(until([] { return Daily::prestigeVO->currjindu == 55 && Daily::canTake(); }));
  UIopenManager::Open({"mobileLiveness"});
  auto& window = dynamic_cast<meiribizuoUI&>(*UIopenManager::getDiaog("mobileLiveness"));
  auto& page = dynamic_cast<meiribizuo_huoyueUI&>(*window.page->children().front());
  pass(500);
  auto& take = *static_cast<meiribizuo_huoyueChestsUI*>(page.chests->getCell(0))->take;
  for (int taps = 2; taps > 0; --taps) tap(take);
  EXPECT_TRUE(until([] { return Daily::prestigeVO->receiveData[0].state == Daily::taken; }));
  EXPECT_TRUE(until([] { return ItemDataManager::getItemCntByItemCid(210200003) == 10; }));
  EXPECT_TRUE(take.disabled());
}

TEST_F(EveryDay, aTapBesideTheSheetAcceptsNothing) {
  SendEvent(EventControl::reachNpc, captain);
  pass(500);
  App::mouse->begin(0, 700, 100);
  App::mouse->end(0, 700, 100);
  EXPECT_FALSE(UIopenManager::isOpen("npc_renwu"));
  pass(5000);
  EXPECT_EQ(state(T_routine), ACCEPT);
}
