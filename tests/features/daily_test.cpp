#include "quest/Daily.h"
#include "format/Json.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "game/ZeroClear.h"
#include "item/ItemDataManager.h"
#include "layout/meiribizuoUI.h"
#include "layout/meiribizuo_huoyueUI.h"
#include "layout/npc_renwuUI.h"
#include "quest/Dungeons.h"
#include "quest/TaskDataManager.h"
#include "support/InGame.h"
#include "support/Screen.h"
#include "world/actor/PlayerClick.h"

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

// They come with the counts of the day, and go when nothing is left there.
TEST_F(EveryDay, placesAreFollowedWhileTheyAreOpen) {
  constexpr int tower = 400000002, tomb = 400000003;
  Definitions::addAll(*readJson(R"json({"400000002": {"name": "台"}, "400000003": {"name": "冢"}})json"),
                      "t_client");
  Definitions::addAll(*readJson(R"({"20900": {"times": 1}})"), "duplicate");
  int done = 0, reward = 0;
  realm->on(102106, [&](Guest& guest, SimpleMsg& m) { guest.reply(m, 1, 20900, done, reward, 0); });
  auto state = [&](int runs, int waits) {
    done = runs, reward = waits;
    SendEvent(EventControl::zeroClear);
    EXPECT_TRUE(until([=] {
      return FubenDataControl::info(20900).completenum == runs &&
             FubenDataControl::info(20900).buynum == waits;
    }));
    auto task = TaskDataManager::getTaskByID(tower);
    return task ? task->tState : -1;
  };
  EXPECT_EQ(state(1, 0), -1);
  EXPECT_EQ(state(0, 0), GENERAL);
  EXPECT_EQ(state(1, 1), UNACCEPT);  // its reward waits
  EXPECT_EQ(state(1, 0), -1);
  EXPECT_TRUE(TaskDataManager::getTaskByID(tomb));
  realm->player(me()["id"].l())->push(800320, 2, 11700, 0, 11800, 0);
  EXPECT_TRUE(until([] { return !TaskDataManager::getTaskByID(tomb); }));
}
