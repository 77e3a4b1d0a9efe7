#include "data/table/MapConst.h"
#include "game/Feature.h"
#include "game/UserData.h"
#include "layout/zidongxunluUI.h"
#include "ui/stage/App.h"
#include "world/AutoRoute.h"
#include "world/actor/ThingSprite.h"
#include "world/hook/HookDataControl.h"
#include "world/map/MapSprite.h"
#include "world/map/MapUtil.h"

namespace {

// Says that the character fights or walks by itself. Who is experienced enough need not walk all the way.
class ZiDongZhanDou3DView : public UI3D {
 public:
  ZiDongZhanDou3DView() {
    rootui = view_;
    view_->lab_zhuangtai->mouseEnabled = false;
    view_->btn_feixie->clickHandler = on([] { ThingSprite::current->player->route->flyOn(); });
    pushMeagss(EventControl::hooking, on(this, [this](bool runs) { fights_ = runs, show(); }));
    pushMeagss(EventControl::onAutoing, on(this, [this](bool runs) { walks_ = runs, show(); }));
    pushMeagss(EventControl::playersendmaxmap, on<&ZiDongZhanDou3DView::place>(this));
    App::stage.pushMeagss(App::RESIZE, on<&ZiDongZhanDou3DView::place>(this));
    place();
    show();
    addToStage();
  }

 private:
  // Below the own character; above it where the scene ends below.
  void place() {
    constexpr double below = 0.66, above = 0.24, low = 0.62;  // of the screen's height
    const ThingSprite* scene = ThingSprite::current;
    bool isLow = scene && (scene->player->place().y + scene->offset().y) / MapConst::V_HEIGHT > low;
    view_->setPosition((StageObj::stageWidth() - view_->width()) / 2,
                       StageObj::stageHeight() * (isLow ? above : below));
  }
  void show() {
    constexpr int walked = 21;  // levels
    const PlayerData& own = *UserData::getInstance().data;
    view_->lab_zhuangtai->setText(fights_ ? "自动战斗中" : walks_ ? "自动寻路中" : "");
    view_->btn_feixie->setVisible(!fights_ && walks_ && own.lvl > walked &&
                                  !MapUtil::isNotShowFly(own.sceneId));
  }

  const Ref<zidongxunluUI> view_ = make<zidongxunluUI>();
  bool fights_ = false, walks_ = false;
};
const Feature feature = Feature().hud<ZiDongZhanDou3DView>();

}  // namespace
