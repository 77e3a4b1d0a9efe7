#pragma once
#include <deque>

#include "ui/Dialog.h"

// What the player may take up at once, beside the skills: a piece to put on, a box to open. There is room for
// one, so each waits until those before it are gone.
class Offer : public Dialog {
 public:
  Offer();
  ~Offer() override;

  void offer();     // it is shown when its turn comes
  void withdraw();  // shown or not
  static bool othersWait() { return line_.size() > 1; }

 private:
  void place() override;
  void vanished() override;
  static void next();

  inline static std::deque<Offer*> line_;  // the first one is shown
};
