#include "hud/Offer.h"

#include <algorithm>

#include "hud/Turns.h"
#include "hud/sideInset.h"
#include "ui/stage/App.h"

Offer::Offer() { App::stage.pushMeagss(App::RESIZE, on<&Offer::place>(this)); }
Offer::~Offer() { std::erase(line_, this); }

void Offer::offer() {
  if (std::ranges::count(line_, this)) return;
  line_.push_back(this);
  if (line_.size() == 1) Turns::take(Turns::item, 0, on<&Offer::next>());
}

void Offer::withdraw() {
  std::erase(line_, this);
  if (isPopup()) close();
}

void Offer::vanished() {
  std::erase(line_, this);
  App::timer.doFrameOnce(1, on<&Offer::next>());  // whoever closes this one may be closing others
}

void Offer::next() {
  if (!line_.empty() && !line_.front()->isPopup()) line_.front()->show(false);
}

void Offer::place() {
  constexpr double skills = 336, aboveEdge = 140;  // beside them, above the notices
  setPosition(StageObj::stageWidth() - skills - sideInset() - width(),
              StageObj::stageHeight() - aboveEdge - height());
}
