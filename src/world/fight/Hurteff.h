#pragma once
#include "engine/text/TextLine.h"
#include "world/actor/Animal.h"

// A number that rises from somebody who was hit or healed, or a word about it. Made by play().
class Hurteff : public TextLine {
 public:
  // `value` is the health that was lost, below 0 what was won; `kind` is the server's. `by` struck, if he is
  // there.
  static void play(Animal& animal, int value, int kind, const Thing* by);

  Hurteff(const std::string& text, uint32_t color, Animal& over, bool left);
  void update(double time) override;

 private:
  void follow();
  Rect rest();  // where it comes to, but for its rise

  const Weak<Animal> over_;
  Point place_;                    // beside his name, as long as he is there
  const bool left_;                // of it
  double lower_ = 0;               // it starts
  double weight_ = 1;              // how large it is
  double time_ = 1;                // how many times as long as usual
  double start_ = 0;               // 0 until the first frame
  double lifted_ = 0, shown_ = 0;  // to make room: by how much in the end, and now
};
