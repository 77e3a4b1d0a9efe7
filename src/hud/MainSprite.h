#pragma once
#include "hud/GamePidView.h"
#include "world/MapControl.h"
#include "world/MapSprite.h"
#include "world/ThinginfoControl.h"

// The game while somebody plays: what keeps the world true to the server, what shows it, and the frame of
// play around it.
class MainSprite : public Counted {
 private:
  const Ref<MapControl> map_ = make<MapControl>();
  const Ref<MapSprite> scene_ = make<MapSprite>();
  const Ref<ThinginfoControl> things_ = make<ThinginfoControl>();
  const Ref<GamePidView> joystick_ = make<GamePidView>();
};
