#pragma once
#include <string>

#include "base/Handler.h"

// Other players want something: to team up, to be friends, to trade. Or the game has an offer to make. One
// question after the other, when the box for questions is free. While he fights they wait as a small round
// button, and open at a tap on it, or after the fight.
//   Asked::ask({.text = "云浅雪 邀请你组队", .yes = on(...), .no = on(...)});
namespace Asked {
struct Question {
  std::string text;
  Handler<> yes, no = {};
  std::string yesLabel = {}, noLabel = {};  // "确定" and "取消" unless set
  int seconds = 30;                         // then nobody waits for the answer any more, and `no` is given
  bool (*holds)() = nullptr;                // as soon as it is not so, `no` is given, too; none: always
};
void ask(Question question);

// The world tells whether the own character fights. Without one it never does.
inline bool (*isFighting)() = nullptr;
}  // namespace Asked
