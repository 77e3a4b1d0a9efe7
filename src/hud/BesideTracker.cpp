#include "hud/BesideTracker.h"

#include "base/Clock.h"
#include "hud/sideInset.h"
#include "ui/stage/App.h"

BesideTracker::BesideTracker(const Ref<UIBase3D>& view) {
  rootui = view;
  App::mouse->stage.pushMeagss(GLTouchEvent::TOUCH_TAB, on<&BesideTracker::tapped>(this));
  App::stage.pushMeagss(App::RESIZE, on<&BesideTracker::place>(this));
  view->setVisible(false);
  place();
  addToStage();
}

void BesideTracker::place() { rootui->setPosition(372 + sideInset(), 220); }

void BesideTracker::show() {
  constexpr int settles = 200;  // milliseconds; the tap that asked for it is no answer
  rootui->setVisible(true);
  listens_ = Clock::now() + settles;
}

void BesideTracker::tapped() {
  if (Clock::now() >= listens_) rootui->setVisible(false);
}
