#pragma once
#include "game/BaseControl.h"

// Activities in which players fight each other: the server says when the fighting begins and ends.
class Battles : public BaseControl {
 public:
  Battles();

 private:
  void goesOn(SimpleMsg& m);
  void over(SimpleMsg& m);
  void enter(int scene);
};
