#include "world/ThingSprite.h"

#include "engine/BasicEngine3D.h"
#include "game/GlobalVar.h"

void ThingSprite::setOffset(Point offset) {
  offset_ = offset;
  const BasicEngine3D& engine = *GlobalVar::engine;
  for (Layer* layer : {engine.eff3d0.get(), engine.root3d.get(), engine.eff3d.get(), engine.top3d.get()})
    layer->setX(offset.x), layer->setY(offset.y);
}
