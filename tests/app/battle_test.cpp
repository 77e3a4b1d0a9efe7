#include "Person.h"
#include "game/UserData.h"
#include "people/WarVar.h"
#include "world/AutoRoute.h"
#include "world/hook/HookDataControl.h"
#include "world/map/SceneState.h"

// From the woman at the door to the way out: he waits with people of the realm, fights, loses his connection,
// finds his side again, and the sum comes by mail.
TEST_F(Person, lampsAreFoughtForOnTwoSides) {
  constexpr int city = 10300, field = 34000, keeper = 800500026;
  born(66, city, 27, 35);
  realm->setClock(202612241801);
  Value me = signIn();

  UIopenManager::Open({.type = "renwu",
                       .action = MenuParams::OPEN,
                       .tag = Value::object({{"type", 206}, {"npcid", keeper}})});
  tap("btn_chuansong");
  ASSERT_TRUE(until([&] { return in(field); })) << texts();
  EXPECT_TRUE(sees("等人到齐"));
  EXPECT_TRUE(until([] { return WarVar::myCamp && WarVar::dicCamps.size() > 3; }));
  EXPECT_TRUE(sees("正在打"));
  int side = WarVar::myCamp;

  SendEvent(EventControl::player_automove, AutoRouteVO{field, 0, Point{35, 25}});
  EXPECT_TRUE(until([] { return UserData::getInstance().currPoint == Point{35, 25}; }));
  HookDataControl::current->startHook();
  frames(400);  // some blows
  expectWarning("连接错误");
  realm->closeAll();
  EXPECT_TRUE(until([] { return !sceneReady(); }));
  ASSERT_TRUE(until([&] { return in(field); })) << texts();
  EXPECT_TRUE(until([&] { return WarVar::myCamp == side; }));
  EXPECT_TRUE(sees("正在打"));

  bool told = false;
  for (int i = 0; i < 5 && !told; ++i) told = until([&] { return seen("灯灭了"); });
  EXPECT_TRUE(told) << texts();
  if (UIBase3D* out = seen("but_que")) touch(*out);  // who looks on is led out, too
  EXPECT_TRUE(until([&] { return in(city); })) << texts();
  EXPECT_EQ(me["mail"].size(), size_t(1));
  EXPECT_FALSE(me.has("room"));
}
