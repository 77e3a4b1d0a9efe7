#include "game/Told.h"

#include "data/time/DateUtil.h"
#include "game/ZeroClear.h"
#include "ui/stage/Acting.h"

Telling::operator bool() const { return day_ && (lasts_ == always || day_ == DateUtil::getSevertTime()); }
void Telling::stamp() {
  day_ = DateUtil::getSevertTime();
  loss_ = losses;
}

void whileTold(UIButton& button, const Telling& told, Handler<> deed) {
  auto isSure = [&told] { return told && !told.isDoubtful(); };
  auto look = [&button, isSure, off = false]() mutable {
    const bool waits = !isSure();
    if (waits == off) return;
    off = waits;
    if (off)
      Acting::await(button);
    else
      Acting::arrived(button);
  };
  Handler<> looks = on(&button, look);
  button.clickHandler = on(&button, [isSure, deed, looks] { isSure() ? deed() : looks(); });
  pushMeagss(told.changed, looks);
  for (auto& event : {EventControl::zeroClear, EventControl::back}) pushMeagss(event, looks);
  looks();
}
