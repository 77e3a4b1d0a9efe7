#include "world/Escort.h"
#include "Person.h"
#include "game/UserData.h"
#include "quest/TaskDataManager.h"
#include "world/actor/ThingSprite.h"
#include "world/hook/HookDataControl.h"
#include "world/map/SceneState.h"

// From the stable to the oil shop: somebody asks for the cart on the way, the connection breaks, and what it
// gives comes three times for those who pay for it once.
TEST_F(Person, aCartFullOfOilReachesTheShop) {
  constexpr int city = 10300, valley = 10200, town = 10100;
  born(66, city, 33, 6);
  realm->setClock(202612241501);
  Value me = signIn();

  UIopenManager::Open({.type = "yabiao", .action = MenuParams::OPEN});
  tap("but_shuaxin");
  tap("but_lingqu");
  ASSERT_TRUE(until([] { return Escort::cart().has_value(); })) << texts();
  EXPECT_FALSE(UIopenManager::isOpen("yabiao"));
  ASSERT_TRUE(until([&] { return in(valley); })) << texts();

  expectWarning("连接错误");
  realm->closeAll();
  EXPECT_TRUE(until([] { return !sceneReady(); }));
  ASSERT_TRUE(until([&] { return in(valley); })) << texts();
  auto waits = [] {
    auto all = TaskDataManager::getTaskType(TaskConfig::T_chargeDart);
    return !all.empty() && all[0].tState == TaskConfig::DELIVER;
  };
  for (int i = 0; i < 6 && !waits(); ++i) {
    SendEvent(EventControl::dartGenSui);
    until(waits);
  }
  ASSERT_TRUE(waits() && in(town)) << UserData::getInstance().data->sceneId << texts();

  int exp = me["exp"].i(), ingots = me["money"]["yb"].i();
  tap("sanbei");

  tap("确定");
  EXPECT_TRUE(until([&] { return me["exp"].i() > exp; })) << texts();
  EXPECT_EQ(ingots - me["money"]["yb"].i(), 60);
  constexpr int once[] = {20000, 30000, 45000, 65000, 90000};
  EXPECT_EQ(me["exp"].i() - exp, once[me["escort"]["grade"].i()] * 3);
  EXPECT_TRUE(until([] { return TaskDataManager::getTaskType(TaskConfig::T_chargeDart).empty(); }));
}
