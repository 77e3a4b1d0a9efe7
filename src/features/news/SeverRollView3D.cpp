#include <deque>

#include "features/news/MarQuee3D.h"
#include "features/news/ServerNotice.h"
#include "game/Feature.h"
#include "hud/Turns.h"
#include "ui/UIImage.h"
#include "ui/stage/App.h"

namespace {

constexpr double wide = 760, high = 45, top = 118;

// News for everybody pass by at the top, one after the other. It is only there while there are some.
class SeverRollView3D : public UI3D {
 public:
  SeverRollView3D() {
    rootui = make<UIBase3D>();
    rootui->mouseEnabled = rootui->mouseChildren = false;
    ground_->setSize(wide, high);
    rootui->addChild(ground_);
    rootui->addChild(way_);
    way_->passed = on<&SeverRollView3D::next>(this);
    rootui->setVisible(false);
    pushMeagss(EventControl::sendsevergonggao, on<&SeverRollView3D::setTextStr>(this));
    App::stage.pushMeagss(App::RESIZE, on<&SeverRollView3D::place>(this));
    place();
    addToStage();
  }

 private:
  void place() { rootui->setPosition((StageObj::stageWidth() - wide) / 2, top); }
  void setTextStr(const std::string& text) {
    txtArr_.push_back(text);
    if (!rootui->visible()) Turns::take(Turns::news, 0, on<&SeverRollView3D::begin>(this));
  }
  void begin() {
    if (!rootui->visible()) next();
  }
  void next() {
    rootui->setVisible(!txtArr_.empty());
    if (txtArr_.empty()) return;
    way_->pass(txtArr_.front());
    txtArr_.pop_front();
  }

  const Ref<UIImage> ground_ = make<UIImage>("png.comp.notice");
  const Ref<MarQuee3D> way_ = make<MarQuee3D>(wide, high);
  std::deque<std::string> txtArr_;
};
const Feature feature = Feature().hud<SeverRollView3D>();

}  // namespace
