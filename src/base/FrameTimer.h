#pragma once
#include <map>
#include <string>
#include <vector>

#include "base/Handler.h"

// Countdowns in seconds that share one tick: the time left in a scene, the check for expired states.
class FrameTimer : public Counted {
 public:
  FrameTimer();

  // Calls `callback` on every delay-th tick, `repeat` times (0: without end), then `overCallback`. The same
  // callback again starts its count anew.
  void add(int delay, int repeat, Handler<> callback, Handler<> overCallback = {});
  void remove(const Handler<>& callback);
  void dispose();

 private:
  void tick();

  struct Entry {
    int delay;
    int counter;
    int repeat;
    unsigned serial;
    Handler<> callback;
    Handler<> overback;
  };
  std::vector<Entry> entries_;
  unsigned serial_ = 0;
};

// The shared timers by id, one tick a second. A reset of the game disposes them all.
namespace FrameTimerManager {
FrameTimer& getTimer(const std::string& id = "default");
void dispose();
}  // namespace FrameTimerManager
