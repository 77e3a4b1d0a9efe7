#include <deque>

#include "features/news/MarQuee3D.h"
#include "features/news/ServerNotice.h"
#include "game/Feature.h"
#include "hud/Turns.h"
#include "ui/UIImage.h"
#include "ui/stage/App.h"

namespace {

// News for everybody pass by at the top, one after the other. It is only there while there are some.
class SeverRollView3D : public UI3D {
 public:
  SeverRollView3D() {
    constexpr double high = 45;
    rootui = make<UIBase3D>();
    rootui->mouseEnabled = rootui->mouseChildren = false;
    ground_->setSize(MarQuee3D::wide, high);
    rootui->addChild(ground_);
    rootui->addChild(way_);
    rootui->setVisible(false);
    way_->comes = on(this, [this] { rootui->setVisible(true); });
    way_->passed = on<&SeverRollView3D::passed>(this);
    pushMeagss(EventControl::sendsevergonggao, on<&SeverRollView3D::setTextStr>(this));
    App::stage.pushMeagss(App::RESIZE, on<&SeverRollView3D::place>(this));
    place();
    addToStage();
  }

 private:
  void place() { MarQuee3D::place(*rootui); }
  void setTextStr(const std::string& text) {
    txtArr_.push_back(text);
    if (txtArr_.size() == 1) Turns::take(Turns::news, 0, on<&SeverRollView3D::next>(this));
  }
  void next() { way_->pass(txtArr_.front()); }
  void passed() {
    rootui->setVisible(false);
    txtArr_.pop_front();
    if (!txtArr_.empty()) next();
  }

  const Ref<UIImage> ground_ = make<UIImage>("png.comp.notice");
  const Ref<MarQuee3D> way_ = make<MarQuee3D>(MarQuee3D::wide, ground_->height());
  std::deque<std::string> txtArr_;  // the first one is passing
};
const Feature feature = Feature().hud<SeverRollView3D>();

}  // namespace
