#pragma once
#include <functional>

#include "base/Handler.h"

// Work that would hold up a frame: it runs on another thread, its end is told in the input phase of a later
// one. The work may touch only what it owns: no counted objects, no handlers, no log.
namespace Worker {
void run(std::function<void()> work, Handler<> done);
void wait();  // until everything given so far is done and told; for the end of a program, and for tests
}  // namespace Worker
