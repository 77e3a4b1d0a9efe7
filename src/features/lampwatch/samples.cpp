// Whoever keeps the lamps, in the gallery: before a watch.
#include "features/lampwatch/Lampwatch.h"
#include "game/UIopenManager.h"
#include "game/UserData.h"
#include "ui/gallery/Gallery.h"

namespace {

const Gallery::Window offers("lamps-offer", [] {
  own().lvl = 42;
  UIopenManager::Open({.type = "renwu",
                       .action = MenuParams::OPEN,
                       .tag = Value::object({{"type", 214}, {"npcid", Lampwatch::keeper}})});
});

}  // namespace
