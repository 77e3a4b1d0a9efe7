#pragma once
#include "game/Feature.h"
#include "world/actor/ThinginfoControl.h"
#include "world/map/MapControl.h"
#include "world/map/MapSprite.h"

namespace EventControl {
inline constexpr Event<> entergame{"entergame"};  // all of it is there; start scripts wait for it
}

// The game while somebody plays: what keeps the world true to the server, what shows it, the frame of play
// around it, and the controllers of all features. Both of these come from whoever registers them, see
// game/Feature.h.
class MainSprite : public Counted {
 public:
  // To the own character's scene. Everything that wants to hear of it is there by now.
  void start() { scene_->start(); }

 private:
  const Ref<MapControl> map_ = make<MapControl>();
  const Ref<MapSprite> scene_ = make<MapSprite>();
  const Ref<ThinginfoControl> things_ = make<ThinginfoControl>();
  const std::vector<Ref<UI3D>> frame_ = Feature::showFrame();
  const std::vector<Ref<BaseControl>> controls_ = Feature::enter();
};
