#include "data/table/Tables.h"
#include "data/text/ErrorUtil.h"
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "game/UserData.h"

namespace {

// Whoever hands out the day's work has none for beginners.
void work(int) {
  constexpr int from = 364;
  int level = Definitions::getHuoyue("npc_open").i();
  if (own().lvl < level)
    ErrAlert::Alert(ErrorUtil::get(from, level));
  else
    UIopenManager::Open({.type = "mobileLiveness", .action = MenuParams::OPEN});
}

constexpr int ofTheDay = 364;  // a type of people
const Feature feature = Feature().npc(ofTheDay, work);

}  // namespace
