#include "Person.h"
#include "game/UserData.h"
#include "world/map/SceneState.h"

// Others are found one after the other; he goes in, loses his connection, sees who stood at the end, and is
// back.
TEST_F(Person, findsTheOtherMountain) {
  constexpr int city = 10300, field = 30600;
  for (auto [name, value] :
       std::initializer_list<std::pair<const char*, int>>{{"lvl", 66}, {"scene", city}, {"x", 27}, {"y", 35}})
    realm->newcomer.set(name, value);
  realm->newcomer.set("quests", Value::object());
  realm->setClock(202612221905);
  type("zhanghao", "yunhai");
  type("mima", "a secret");
  tap("btn_denglu");
  tap("close");
  tap("clip_game");
  tap("view1");
  tap("clip_game");
  auto in = [](int scene) { return sceneReady() && UserData::getInstance().data->sceneId == scene; };
  ASSERT_TRUE(until([&] { return in(city); })) << texts();
  Value me = realm->account("yunhai")["roles"][0];

  UIopenManager::Open({"MobileKuaFu"});
  tap("btn_zhaohuan");
  EXPECT_TRUE(until([&] { return !seen("btn_zhaohuan"); }));
  tap("but_1");  // he thinks better of it
  EXPECT_TRUE(sees("取消匹配"));
  UIopenManager::Open({"MobileKuaFu"});
  tap("btn_zhaohuan");
  tap("enter");
  ASSERT_TRUE(until([&] { return in(field); })) << texts();
  expectWarning("连接错误");
  realm->closeAll();
  EXPECT_TRUE(until([] { return !sceneReady(); }));
  ASSERT_TRUE(until([&] { return in(field); })) << texts();

  bool told = false;
  for (int i = 0; i < 5 && !told; ++i) told = until([&] { return seen("putong_02"); });
  ASSERT_TRUE(told) << texts();
  tap("leave");
  ASSERT_TRUE(until([&] { return in(city); })) << texts();
  const Value& own = me["crossing"];
  EXPECT_EQ(own["wins"].i() + own["draws"].i() + own["losses"].i(), 1);
  EXPECT_GT(own["points"].i(), 0);
  EXPECT_EQ(me["mail"].size(), size_t(1));
  EXPECT_FALSE(me.has("room"));
}
