#include "data/RunningGame.h"

#include "data/record/PlayerData.h"

static RunningGame nobody;
static RunningGame* running = &nobody;

PlayerData& RunningGame::player() {
  static Ref<PlayerData> blank = make<PlayerData>();
  return *blank;
}

RunningGame& RunningGame::get() { return *running; }
void RunningGame::set(RunningGame* game) { running = game ? game : &nobody; }
