#pragma once
#include "game/BaseControl.h"

// Keeps the own character's record true to the server.
class PlayerControl : public BaseControl {
 public:
  PlayerControl();

 private:
  void enteredAgain(SimpleMsg& m);
};
