// Somebody looks at another app for a while.
#include "Person.h"
#include "ui/stage/Front.h"
#include "world/actor/ThingSprite.h"
#include "world/hook/HookDataControl.h"

using Away = Person;

// What is earned while nobody plays counts from the end of the connection, wherever he stood until then.
TEST_F(Away, whoeverStandsOnTheSpotIsThere) {
  constexpr int second = 1000, hour = 3600;
  born(20, 10300, 32, 29);
  Value me = signIn();
  for (int i = 0; i < hour; ++i) Clock::advance(second), Loop::step();
  const int64_t last = me["last"].l();
  expectWarning("连接错误");
  realm->closeAll();
  ASSERT_TRUE(until([&] { return me["last"].l() > last; })) << texts();
  EXPECT_LT(me["away"].i(), 60);
}

TEST_F(Away, theCharacterWaitsAndGoesOnWhereHeWas) {
  born(20, 10300, 32, 29);
  Value me = signIn();
  Player& player = *ThingSprite::current->player;
  ASSERT_TRUE(until([] { return sceneReady(); }));
  Point goal{21, 24}, middle;
  SendEvent(EventControl::player_automove, AutoRouteVO{10300, 0, goal});
  ASSERT_TRUE(until([&] { return player.pathPosition() != Point(32, 29); }));
  Front::set(false);
  EXPECT_LT(Front::frameRate(), 11);
  frames(60);  // the step that he has begun
  middle = player.pathPosition();
  frames(300);
  EXPECT_EQ(player.pathPosition(), middle);
  Front::set(true);
  EXPECT_TRUE(until([&] { return player.pathPosition() == goal; }));
}
