// What the gallery shows of battles.
#include "data/time/ServerClock.h"
#include "features/battles/Battlefield.h"
#include "features/battles/Bets.h"
#include "game/Feature.h"
#include "game/UserData.h"
#include "ui/gallery/Gallery.h"
#include "ui/stage/App.h"

namespace {

void ask(int npc, int type) {
  own().lvl = 44;
  UIopenManager::Open(
      {.type = "renwu", .action = MenuParams::OPEN, .tag = Value::object({{"type", type}, {"npcid", npc}})});
}

const Gallery::Window lamps("battle-lamps", [] { ask(800500026, 206); });
const Gallery::Window contest("battle-contest", [] { ask(800500023, 207); });
const Gallery::Window ring("battle-ring", [] { ask(800500046, 375); });
const Gallery::Window bets("jiangshi", [] {
  constexpr int answers = 500;  // milliseconds, until the realm has
  UIopenManager::Open({.type = "jiangshi", .action = MenuParams::OPEN});
  App::timer.doOnce(answers, on([] {
                      Bets::bout() = Bets::Bout{{{500500334, 1}}, ServerClock::now() / 1000 - 30};
                      SendEvent(S_jiangShi_xiazhu_fanhui);
                    }));
});
const Gallery::Window won("jiangshicheng", [] {
  Bets::bout() = Bets::Bout{{{500500331, 1}, {500500335, 0}}, 1};
  UIopenManager::Open({.type = "jiangshicheng", .action = MenuParams::OPEN});
});
const Gallery::Window heart("battle-maze-heart", [] { ask(800500029, 355); });

}  // namespace
