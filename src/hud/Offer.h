#pragma once
#include <deque>

#include "ui/Dialog.h"

// What the player may take up at once, beside the skills: a piece to put on, a box to open. There is room for
// one, so each waits until those before it are gone. Nobody who reads is disturbed: a window, a talk or the
// menu pushes it aside, and afterwards it is there again, for as long as ever.
class Offer : public Dialog {
 public:
  explicit Offer(int patience);  // milliseconds on the screen
  ~Offer() override;

  void offer();     // it is shown when its turn comes
  void withdraw();  // shown or not
  static bool othersWait() { return line_.size() > 1; }

 protected:
  void appeared() override;                         // its time begins
  void stay();                                      // until it is withdrawn
  virtual void passed() = 0;                        // its time is over, or the player has closed it
  virtual bool isRefused() const { return false; }  // he can't have it now: the others go first

 private:
  void place() override;
  void vanished() override;
  static void next();

  const int patience_;
  inline static std::deque<Offer*> line_;  // the first one is shown
};
