#pragma once
#include "world/MapControl.h"
#include "world/MapSprite.h"
#include "world/PlayerControl.h"

// The world while somebody plays: what keeps it true to the server, and what shows it.
class MainSprite : public Counted {
 private:
  const Ref<PlayerControl> player_ = make<PlayerControl>();
  const Ref<MapControl> map_ = make<MapControl>();
  const Ref<MapSprite> scene_ = make<MapSprite>();
};
