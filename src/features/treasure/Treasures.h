#pragma once
#include <vector>

#include "game/Request.h"

// What can be done with a treasure. Those that are worn are named by where, see SequenceUtil; `told` hears
// that the server agrees.
namespace Treasures {

Request& tame(int treasure, Handler<> told = {});  // it chooses its owner, who wears it from then on
Request& feed(int worn, const std::vector<int>& heads);
Request& raise(int worn, Handler<> told = {});

}  // namespace Treasures
