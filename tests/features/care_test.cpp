#include "game/Feature.h"
#include "game/FuzhuDatacontrol.h"
#include "game/GlobalVar.h"
#include "game/Playing.h"
#include "game/UserData.h"
#include "item/ItemDataManager.h"
#include "support/InGame.h"
#include "support/Screen.h"

namespace {

// Somebody in the valley who gets away when there is little left of him.
struct Wounded : Screen, InGame {
  Wounded() {
    RunningGame::set(&playing);
    Value role = realm->account("player")["roles"][0];
    role.set("items", Value::list({Value::object({{"seq", 20001}, {"cid", 210200011}, {"count", 9}})}));
    AnUtil::parsePlayerData(me(), net->getSelectedRole());
    controls = Feature::enter();
    EXPECT_TRUE(until([] { return ItemDataManager::getItemCntByItemCid(210200011) == 9; }));
    me().sceneId = 10200;
    UserData::getInstance().currPoint = {1, 1};
  }
  ~Wounded() override {
    RunningGame::set(nullptr);
    controls.clear();
    EventControl::bus.dispose();
    GlobalVar::dispose();
    UserData::getInstance().dispose();
  }
  static PlayerData& me() { return *UserData::getInstance().data; }

  Playing playing;
  std::vector<Ref<BaseControl>> controls;
};

}  // namespace

TEST_F(Wounded, getsAwayOnceUntilHeIsWell) {
  int used = 0;
  realm->on(100304, [&](Guest& guest, SimpleMsg& m) { ++used, guest.reply(m); });
  using namespace FuzhuDatacontrol;
  set({{autoHp, 0}, {autoback, 1}, {autobackHp, 30}});
  for (int times = 1; times <= 2; ++times) {
    me().maxhp = 1000, me().hp = 200;
    until([frames = 0]() mutable { return ++frames > 400; }, 50);
    EXPECT_EQ(used, times);
    me().hp = 1000;
    until([frames = 0]() mutable { return ++frames > 20; }, 50);
  }
}
