// In the scenes that are made for it, whoever stands around begins to fight by himself.
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "ui/App.h"
#include "world/Escort.h"
#include "world/MapSprite.h"
#include "world/MapUtil.h"
#include "world/hook/HookDataControl.h"

namespace {

class Idle : public BaseControl {
 public:
  Idle() {
    pushMeagss(EventControl::minmapChangeid, on(this, [this](int scene) {
                 constexpr int second = 1000;
                 App::timer.clearTimer(on<&Idle::tick>(this));
                 if (MapUtil::isGuaji(scene)) App::timer.doLoop(second, on<&Idle::tick>(this));
               }));
    App::stage.pushMeagss(GLTouchEvent::TOUCH_BEGIN, on(this, [this] { seconds_ = 0; }));
  }

 private:
  void tick() {
    constexpr int patience = 2;
    const Player& own = *ThingSprite::current->player;
    bool busy = own.isDied() || own.stopAction || own.isAttack() || own.animalMove.stepping() ||
                GlobalVar::caiji || Escort::runs() || HookDataControl::hooking();
    seconds_ = busy ? 0 : seconds_ + 1;
    if (seconds_ < patience || !HookDataControl::current) return;
    seconds_ = 0;
    HookDataControl::current->startHook();
  }

  int seconds_ = 0;
};
const Feature feature = Feature().data<Idle>();

}  // namespace
