#pragma once
#include "game/BaseControl.h"

namespace EventControl {
inline constexpr Event<std::string> S_passWordSet{"S_passWordSet"};
inline constexpr Event<std::string> S_passWordInput{"S_passWordInput"};
inline constexpr Event<std::string> S_passWordClear{"S_passWordClear"};  // removes it
inline constexpr Event<> S_passWordReset{"S_passWordReset"};  // removes a forgotten one, after a wait
inline constexpr Event<> S_PassWordClearReset{"S_PassWordClearReset"};  // ends that wait, the password stays
inline constexpr Event<> closePassWordTwo{"closePassWordTwo"};          // its window has nothing left to ask
}  // namespace EventControl

// The second password's talk with the server, from the moment a character enters the game. It keeps
// PassWordState true.
class PassWordMainControl : public BaseControl {
 public:
  PassWordMainControl();
  static void askToKeep();               // while it is being removed
  static std::string removal(int text);  // that text, and for how long one still waits

 private:
  void insist(const SimpleCmd& wish, int aim, int done);  // on that state, which that text tells
  void askState();
  void state(SimpleMsg& m);
  void entered(SimpleMsg& m);
  void cleared(SimpleMsg& m);
  void refused();

  bool refused_ = false;  // an entry was, and the new state will tell why
};
