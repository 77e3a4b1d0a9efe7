// Two fingers that move apart on the world clear the frame of play away, and bring it back when they meet.
#include <cmath>
#include <map>

#include "data/ErrorUtil.h"
#include "data/Tables.h"
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "quest/TaskDataManager.h"
#include "ui/App.h"
#include "ui/Tween.h"
#include "ui/UIClip.h"
#include "ui/UILabel.h"

namespace {

constexpr const char* guide = "YinDaoPure";
constexpr int cleared = 101701, whole = 101702, apart = 101703, together = 101704;

// Two hands that show how, for ten seconds. They are in nobody's way.
class YinDaoPureView : public Dialog {
 public:
  YinDaoPureView() {
    mouseEnabled = mouseChildren = false;
    for (const Ref<UIClip>& hand : hands_) {
      hand->setInterval(90);
      hand->setAutoPlay(true);
      addChild(hand);
    }
    text_->setSize(29);
    addChild(text_);
  }
  void refreshIndex(int index) {
    constexpr int lasts = 10'000;
    curIndex = index;
    text_->setText(ErrorUtil::get(index ? apart : together));
    App::timer.doOnce(lasts, on<&YinDaoPureView::end>(this));
    move();
  }
  void place() override {
    setSize(StageObj::stageWidth(), StageObj::stageHeight());
    setPosition(0, 0);
  }

 private:
  void appeared() override { refreshIndex(curIndex); }
  void vanished() override {
    App::timer.clearTimer(on<&YinDaoPureView::end>(this));
    for (const Ref<UIClip>& hand : hands_) Tween::stop(hand.get());
  }
  void end() { close(); }

  void move() {
    constexpr double tip = 45, near = 50, far = 230, seconds = 1.6;
    double x = width() / 2, y = height() / 2, from = curIndex ? near : far, to = curIndex ? far : near;
    text_->setPosition(x - text_->textWidth() / 2, height() * 0.18);  // below are words and prompts
    for (int side : {-1, 1}) {
      UIClip& hand = *hands_[side > 0];
      auto at = [&](double distance) {
        return Point{x + side * distance - tip, y - side * distance / 2 - tip};
      };
      hand.setPosition(at(from).x, at(from).y);
      Tween::to(
          &hand, seconds,
          {.x = at(to).x, .y = at(to).y, .done = side > 0 ? on<&YinDaoPureView::move>(this) : Handler<>()});
    }
  }

  const std::array<Ref<UIClip>, 2> hands_{make<UIClip>("png.comp.clip_zhiyin", 3, 4),
                                          make<UIClip>("png.comp.clip_zhiyin", 3, 4)};
  const Ref<UILabel> text_ = make<UILabel>();
};

class LeanFrame : public BaseControl {
 public:
  LeanFrame() {
    App::stage.pushMeagss(GLTouchEvent::TOUCH_BEGIN, on<&LeanFrame::begin>(this));
    App::stage.pushMeagss(GLTouchEvent::TOUCH_MOVE, on<&LeanFrame::move>(this));
    App::stage.pushMeagss(GLTouchEvent::TOUCH_END,
                          on(this, [this](const PointerEvent& finger) { fingers_.erase(finger.touch); }));
    pushMeagss(EventControl::MobileJingJianMoShi, on([](bool little) {
                 ErrAlert::showSmallMessage(ErrorUtil::get(little ? cleared : whole));
                 if (!UIopenManager::isOpen(guide)) return;
                 if (!little) return UIopenManager::closeDialog(guide);
                 static_cast<YinDaoPureView*>(UIopenManager::getDiaog(guide))->refreshIndex(0);
               }));
    pushMeagss(EventControl::taskupdate, on([](const TaskTrackItemVO& quest) {
                 if (quest.exeType != TaskConfig::U_ADD ||
                     quest.tID != Definitions::getZaXiang("chunjing")["value"].i())
                   return;
                 UIopenManager::Open({.type = guide, .index = !GlobalVar::isJingJian, .isCloseOther = false});
               }));
  }

 private:
  void begin(const PointerEvent& finger) {
    double corner = std::min(0.3 * StageObj::stageWidth(), 0.5 * StageObj::stageHeight());
    bool steers = finger.x < corner && finger.y > StageObj::stageHeight() - corner;
    if (steers) return;
    fingers_[finger.touch] = {finger.x, finger.y};
    first_ = distance();
  }
  void move(const PointerEvent& finger) {
    constexpr double enough = 180;
    auto moved = fingers_.find(finger.touch);
    if (moved == fingers_.end()) return;
    moved->second = {finger.x, finger.y};
    double way = distance() - first_;
    if (fingers_.size() == 2 && std::abs(way) > enough && (way > 0) != GlobalVar::isJingJian)
      SendEvent(EventControl::MobileJingJianMoShi, way > 0);
  }
  double distance() const {
    if (fingers_.size() != 2) return 0;
    Point a = fingers_.begin()->second, b = fingers_.rbegin()->second;
    return std::hypot(a.x - b.x, a.y - b.y);
  }

  std::map<int, Point> fingers_;
  double first_ = 0;  // how far apart the two came down
};

const Feature feature =
    Feature().data<LeanFrame>().window<YinDaoPureView>(guide, {.module = true, .fixed = true});

}  // namespace
