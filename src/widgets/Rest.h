#pragma once
#include "base/Handler.h"
#include "game/Request.h"
#include "ui/stage/Acting.h"
#include "ui/stage/App.h"

// Where no question comes before what is paid, a tap too many must not pay once more: the button comes back a
// moment after the answer.
//   ask(101801, kind).then(on([button = Request::button()] { rest(button.get()); }));
inline void rest(UIButton* button) {
  if (button) Acting::rest(*button);
}
// The same, and then something else:
//   ask(100651).then(restThen(on<&MysteryControl::look>(this)));
inline auto restThen(Handler<> next) {
  return on([next = std::move(next), button = Request::button()] {
    rest(button.get());
    next();
  });
}
// So do those of a row in which somebody else has come up: the finger may still mean the last one.
inline void restAll(std::initializer_list<UIButton*> buttons) {
  for (UIButton* button : buttons) rest(button);
}
