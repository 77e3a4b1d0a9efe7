// Whoever keeps the lamps, in the gallery: before a watch and after it.
#include "features/lampwatch/Lampwatch.h"
#include "game/UIopenManager.h"
#include "game/UserData.h"
#include "layout/npc_huodong_fengmoUI.h"
#include "ui/gallery/Gallery.h"
#include "ui/stage/App.h"

namespace {

void talk(int page) {
  UserData::getInstance().data->lvl = 42;
  UIopenManager::Open({.type = "renwu",
                       .action = MenuParams::OPEN,
                       .tag = Value::object({{"type", 214}, {"npcid", Lampwatch::keeper}})});
  if (View* shown = View::shown(npc_huodong_fengmoUI::path, *App::dialog))
    dynamic_cast<npc_huodong_fengmoUI&>(*shown).pages->setSelectedIndex(page);
}
const Gallery::Window offers("lamps-offer", [] { talk(0); });

}  // namespace
