#include "Player.h"

#include <malloc.h>

#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "net/SceneLine.h"

TEST_F(Player, playsFromTheLoginToTheWorldAndBack) {
  auto inTheWorld = [] { return GlobalVar::sceneReady && !Mloading::showing; };

  type("zhanghao", "yunhai");
  type("mima", "a secret");
  tap("btn_denglu");
  tap("clip_game");
  ASSERT_TRUE(until(inTheWorld)) << texts();
  EXPECT_EQ(UserData::getInstance().data->nickname(), "yunhai");
  int line = SceneLine::getInstance().lastEnterLine;

  // The connection breaks: the same character is back on the same line, and nobody was asked.
  expectWarning("连接错误");
  realm->closeAll();
  EXPECT_TRUE(until([] { return !GlobalVar::sceneReady; }));
  EXPECT_TRUE(until(inTheWorld));
  EXPECT_EQ(SceneLine::getInstance().lastEnterLine, line);
  EXPECT_EQ(Malert::showing, "");

  SendEvent(EventControl::restGame);
  tap("clip_game");
  EXPECT_TRUE(until(inTheWorld));
}

TEST_F(Player, canReturnToTheLoginAHundredTimes) {
  type("zhanghao", "yunhai");
  type("mima", "a secret");
  tap("btn_denglu");
  auto memory = [] { return mallinfo2().uordblks; };
  size_t before = 0;
  for (int i = 0; i < 100; ++i) {
    if (i == 20) before = memory();
    tap("clip_game");
    frames(i % 20);  // at whatever moment
    SendEvent(EventControl::restGame);
  }
  frames(5);
  EXPECT_LT(memory(), before + 300000);
}
