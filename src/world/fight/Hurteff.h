#pragma once
#include "engine/text/TextLine.h"

class Animal;

// A number that rises from somebody who was hit or healed, or a word about it. Made by play().
class Hurteff : public TextLine {
 public:
  // `value` is the health that was lost, below 0 what was won; `kind` is the server's.
  static void play(const Animal& animal, int value, int kind);

  Hurteff(const std::string& text, uint32_t color, Point place);
  void update(double time) override;

 private:
  const Point place_;
  bool left_ = false;  // of that place
  double time_ = 1;    // how many times as long as usual
  double start_ = 0;   // 0 until the first frame
};
