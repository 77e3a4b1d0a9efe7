// What the gallery shows of battles.
#include "features/battles/Battlefield.h"
#include "game/Feature.h"
#include "game/UserData.h"
#include "ui/gallery/Gallery.h"

namespace {

void ask(int npc, int type) {
  UserData::getInstance().data->lvl = 44;
  UIopenManager::Open(
      {.type = "renwu", .action = MenuParams::OPEN, .tag = Value::object({{"type", type}, {"npcid", npc}})});
}

const Gallery::Window lamps("battle-lamps", [] { ask(800500026, 206); });
const Gallery::Window contest("battle-contest", [] { ask(800500023, 207); });
const Gallery::Window heart("battle-maze-heart", [] { ask(800500029, 355); });

}  // namespace
