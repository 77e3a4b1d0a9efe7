#pragma once
#include "Person.h"
#include "support/Partner.h"
#include "world/map/SceneState.h"

// Somebody who plays together with others.
struct Company : Person {
  using Person::Person;
  void enter(const std::string& account) {
    type("zhanghao", account);
    type("mima", "a secret");
    tap("btn_denglu");
    tap("close");
    tap("clip_game");
    tap("clip_game");
    auto isIn = [] { return sceneReady() && !Mloading::showing; };
    if (!until(isIn) && seen("clip_game")) tap("clip_game");  // his line was lost over it
    EXPECT_TRUE(until(isIn)) << texts();
  }
};
