#include "game/Feature.h"
#include "ui/App.h"
#include "ui/UILabel.h"
#include "world/AutoRoute.h"
#include "world/hook/HookDataControl.h"

namespace {

// Says that the character fights or walks by itself.
class ZiDongZhanDou3DView : public UI3D {
 public:
  ZiDongZhanDou3DView() {
    rootui = label_;
    label_->mouseEnabled = false;
    label_->setSize(26);
    label_->setColor(0xf6cf7c);
    label_->setGlow(0.9);
    label_->setAlign("center");
    label_->setWidth(width);
    pushMeagss(EventControl::hooking, on(this, [this](bool runs) { fights_ = runs, show(); }));
    pushMeagss(EventControl::onAutoing, on(this, [this](bool runs) { walks_ = runs, show(); }));
    App::stage.pushMeagss(App::RESIZE, on<&ZiDongZhanDou3DView::place>(this));
    place();
    addToStage();
  }

 private:
  static constexpr double width = 300;
  void place() {
    constexpr double height = 0.66;
    label_->setPosition((StageObj::stageWidth() - width) / 2, StageObj::stageHeight() * height);
  }
  void show() { label_->setText(fights_ ? "自动战斗中" : walks_ ? "自动寻路中" : ""); }

  const Ref<UILabel> label_ = make<UILabel>();
  bool fights_ = false, walks_ = false;
};
const Feature feature = Feature().hud<ZiDongZhanDou3DView>();

}  // namespace
