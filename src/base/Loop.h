#pragma once
#include "base/TimerManager.h"

// The main loop. The program steps it sixty times a second, a test steps it by hand; nothing runs outside of
// it. A frame: memory of the dead, what the device reports, timers, late layout, then the engine draws.
namespace Loop {

enum class Phase {
  input,   // window events, finished loads, network
  timers,  // after `timer`
  update,  // after the timers: work put off to the end of the frame's logic
  draw,    // the engine updates its objects and draws
};

// Calls the handler in every frame until it is removed or its owner is gone; in order of arrival within a
// phase.
void add(Phase phase, Handler<> handler);
void remove(const Handler<>& handler);

void step();  // one frame

inline TimerManager timer;

}  // namespace Loop
