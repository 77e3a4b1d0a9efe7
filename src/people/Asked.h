#pragma once
#include <functional>
#include <string>

#include "base/Handler.h"
#include "base/Int64.h"
#include "game/GlobalVar.h"

class Dialog;

// Whatever comes by itself waits until the player is free.
//
// Other players want something: to team up, to be friends, to trade. Or the game has an offer to make. One
// question after the other. While he fights or reads, or a window is about to open (see below), they wait as
// a small round button, and open at a tap on it, or afterwards. Nothing of his own waits for them.
//   Asked::ask({.text = "云浅雪 邀请你组队", .yes = on(...), .no = on(...)});
namespace Asked {
struct Question {
  std::string text;
  Handler<> yes, no = {};
  std::string yesLabel = {}, noLabel = {};  // "确定" and "取消" unless set
  int seconds = 30;                         // then nobody waits for the answer any more, and `no` is given;
                                            // without one they begin when he can read it
  std::function<bool()> holds = {};         // as soon as it is not so, `no` is given, too; none: always
  std::string face = {};                    // whose question it is; none: two lanterns
  Int64 from = {};  // who asks; the same again takes the place of what still waits for an answer
};
void ask(Question question);

// Windows that nobody has opened wait for a quiet second: no fight, nothing to read, no finger on the screen.
// One after the other; what shows nothing in the end takes no time from the next. A method or function waits
// once, with what was bound to it last; a closure that is passed as an argument is another one each time.
//   Asked::whenQuiet(on<[] { UIopenManager::Open({.type = "tuijian", .action = MenuParams::OPEN}); }>());
void whenQuiet(Handler<> open);
void arrives();  // in a place: for some seconds he looks around there, and nothing opens

bool isQuiet();                           // at this moment
bool reads(const Dialog* but = nullptr);  // a window, a talk or the menu is open, besides that one

// The world tells whether the own character fights, or waits for his line. Without one it never does.
inline bool (*isBusy)() = nullptr;
inline bool& inMenu = GlobalVar::fresh(false);  // it is unfolded
}  // namespace Asked
