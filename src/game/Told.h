#pragma once
#include <utility>

#include "base/EventControl.h"
#include "ui/UIButton.h"

// What the server tells: nothing until then, and nothing again once its day is over. Without it "not told
// yet" reads as "none left", and something is sold that is free.
//
//   Told<Deal>& deal = GlobalVar::fresh(Told<Deal>(dealTold, Telling::today));
//   deal.tell(read(m));                                          // sends `dealTold`
//   whileTold(*but_refresh, deal, on<&BoardView::refresh>(this));  // off until then
//   num->setText(deal ? std::to_string(deal->free) : "");
class Telling {
 public:
  enum Lasts { always, today };
  explicit Telling(Event<> changed, Lasts lasts = always) : changed(changed), lasts_(lasts) {}

  explicit operator bool() const;
  Event<> changed;

 protected:
  void stamp();
  int day_ = 0;  // on which it was told; 0: it was not
  Lasts lasts_;
};

template <class T>
class Told : public Telling {
 public:
  using Telling::Telling;
  // What counts now; while it is not told, what T begins with.
  const T& operator*() const {
    static const T none{};
    return *this ? now_ : none;
  }
  const T* operator->() const { return &**this; }

  void tell(T now) {
    now_ = std::move(now);
    stamp();
    SendEvent(changed);
  }
  // What the answer to a deed says to have changed of it: it remains as old as it was.
  template <class F>
  void change(F how) {
    if (!*this) return;
    how(now_);
    SendEvent(changed);
  }

 private:
  T now_{};
};

// The button does that, and is off until the server has told what it is about, whatever its window says of
// it.
void whileTold(UIButton& button, const Telling& told, Handler<> deed);
