#pragma once
#include "ui/UIBase3D.h"
#include "world/actor/Animal.h"

// A number that jumps off somebody who was hit or healed, or a word about it. Made by play().
class Hurteff : public UIBase3D {
 public:
  // `value` is the health that was lost, below 0 what was won; `kind` is the server's. `by` struck, if he is
  // there.
  static void play(Animal& animal, int value, int kind, const Thing* by);

  struct Look {
    std::string word, digits, text;  // a picture, those of the digits, and what they say
    double size = 1;
    double halts = 100;  // milliseconds that it rests
    double slowly = 1;   // times as long as usual
    double lower = 0;    // it starts
    double aside = 0;
  };
  Hurteff(const Look& look, Animal& over);
  void update(double time) override;

 private:
  void follow();
  Rect rest() const;  // where it comes to, but for its rise

  const Look look_;
  const Weak<Animal> over_;
  const Ref<UIBase3D> all_ = make<UIBase3D>();
  Point place_;  // the middle of its lower edge, over him as long as he is there
  double wide_ = 0;
  double start_ = 0;               // 0 until the first frame
  double lifted_ = 0, shown_ = 0;  // to make room: by how much in the end, and now
};
