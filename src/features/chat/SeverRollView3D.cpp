#include <deque>

#include "base/Clock.h"
#include "features/chat/ServerNotice.h"
#include "game/Feature.h"
#include "ui/App.h"
#include "ui/UIImage.h"
#include "ui/UILabel.h"

namespace {

constexpr double wide = 760, high = 45, top = 118;
constexpr double speed = 120;  // units a second

// News for everybody pass by at the top, one after the other. It is only there while there are some.
class SeverRollView3D : public UI3D {
 public:
  SeverRollView3D() {
    rootui = make<UIBase3D>();
    rootui->mouseEnabled = rootui->mouseChildren = false;
    ground_->setSize(wide, high);
    rootui->addChild(ground_);
    way_->scrollRect = Rect{0, 0, wide, high};
    way_->addChild(textLable_);
    rootui->addChild(way_);
    textLable_->setIsHtml(true);
    textLable_->setSize(26);
    textLable_->setY(8);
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
    if (!rootui->visible()) next();
  }
  void next() {
    rootui->setVisible(!txtArr_.empty());
    if (txtArr_.empty()) return App::timer.clearTimer(on<&SeverRollView3D::step>(this));
    textLable_->setText(txtArr_.front());
    txtArr_.pop_front();
    began_ = Clock::now();
    App::timer.doFrameLoop(1, on<&SeverRollView3D::step>(this));
    step();
  }
  void step() {
    double x = wide - double(Clock::now() - began_) * speed / 1000;
    textLable_->setX(x);
    if (x < -textLable_->textWidth()) next();
  }

  const Ref<UIImage> ground_ = make<UIImage>("png.comp.notice");
  const Ref<UIBase3D> way_ = make<UIBase3D>();
  const Ref<UILabel> textLable_ = make<UILabel>();
  std::deque<std::string> txtArr_;
  int64_t began_ = 0;
};
const Feature feature = Feature().hud<SeverRollView3D>();

}  // namespace
