#include "game/Told.h"

#include "data/time/DateUtil.h"
#include "game/ZeroClear.h"
#include "ui/stage/Acting.h"

Telling::operator bool() const { return day_ && (lasts_ == always || day_ == DateUtil::getSevertTime()); }
void Telling::stamp() { day_ = DateUtil::getSevertTime(); }

void whileTold(UIButton& button, const Telling& told, Handler<> deed) {
  auto look = [&button, &told, off = false]() mutable {
    const bool waits = !told;
    if (waits == off) return;
    off = waits;
    if (off)
      Acting::await(button);
    else
      Acting::arrived(button);
  };
  Handler<> looks = on(&button, look);
  button.clickHandler = on(&button, [&told, deed, looks] { told ? deed() : looks(); });
  pushMeagss(told.changed, looks);
  pushMeagss(EventControl::zeroClear, looks);
  looks();
}
