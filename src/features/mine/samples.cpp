// The people of the mine in the gallery.
#include "game/UIopenManager.h"
#include "game/UserData.h"
#include "ui/gallery/Gallery.h"

namespace {

void talk(int type, int npc) {
  own().lvl = 44;
  UIopenManager::Open(
      {.type = "renwu", .action = MenuParams::OPEN, .tag = Value::object({{"type", type}, {"npcid", npc}})});
}
const Gallery::Window jobs("mine-jobs", [] { talk(366, 800500021); });
const Gallery::Window ores("mine-ores", [] { talk(365, 800500434); });

}  // namespace
