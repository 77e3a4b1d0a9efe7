#pragma once
#include "hud/GamePidView.h"
#include "hud/MRoleView3D.h"
#include "hud/MZhuKong3D.h"
#include "hud/MobileReceivePromptView.h"
#include "hud/ZhuKongExpView.h"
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
  const Ref<MZhuKong3D> menu_ = make<MZhuKong3D>();
  const Ref<ZhuKongExpView> experience_ = make<ZhuKongExpView>();
  const Ref<MobileReceivePromptView> receivePrompt_ = make<MobileReceivePromptView>();
  const Ref<GamePidView> joystick_ = make<GamePidView>();
  const Ref<MRoleView3D> role_ = make<MRoleView3D>();
};
