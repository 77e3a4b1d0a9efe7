#pragma once
#include "world/MapControl.h"
#include "world/MapSprite.h"
#include "world/ThinginfoControl.h"

// The world while somebody plays: what keeps it true to the server, and what shows it.
class MainSprite : public Counted {
 private:
  const Ref<MapControl> map_ = make<MapControl>();
  const Ref<MapSprite> scene_ = make<MapSprite>();
  const Ref<ThinginfoControl> things_ = make<ThinginfoControl>();
};
