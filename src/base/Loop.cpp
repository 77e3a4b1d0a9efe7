#include "base/Loop.h"

#include <algorithm>
#include <vector>

namespace {
struct Listener {
  Loop::Phase phase;
  Handler<> handler;
};
std::vector<Listener> listeners;

void run(Loop::Phase phase) {
  for (size_t i = 0; i < listeners.size(); ++i) {  // by index: a call may add others
    if (listeners[i].phase != phase) continue;
    Handler<> handler = listeners[i].handler;
    handler();
  }
}
}  // namespace

void Loop::add(Phase phase, Handler<> handler) {
  remove(handler);
  listeners.push_back({phase, std::move(handler)});
}

void Loop::remove(const Handler<>& handler) {
  // Not erased here: the list may be in use.
  for (Listener& listener : listeners)
    if (listener.handler == handler) listener.handler = nullptr;
}

void Loop::step() {
  Counted::sweep();
  std::erase_if(listeners, [](const Listener& listener) { return !listener.handler; });
  run(Phase::input);
  timer.frame();
  run(Phase::timers);
  run(Phase::update);
  run(Phase::draw);
}
