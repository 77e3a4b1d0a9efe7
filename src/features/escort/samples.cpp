// What the gallery shows of carts.
#include "game/Feature.h"
#include "game/UserData.h"
#include "ui/gallery/Gallery.h"

namespace {

const Gallery::Window sends("talk-guild-cart", [] {
  own().lvl = 42;
  UIopenManager::Open({.type = "renwu",
                       .action = MenuParams::OPEN,
                       .tag = Value::object({{"type", 372}, {"npcid", 800500015}})});
});

}  // namespace
