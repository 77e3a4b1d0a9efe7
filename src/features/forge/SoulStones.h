#pragma once
#include "data/record/EquipVO.h"
#include "game/Request.h"

// Soul stones: each of ten places of the body holds one of each of six kinds, and three of a kind make the
// next one. Places and kinds count from 1. What lies where, and the tables, decide.
namespace SoulStones {

enum { places = 10, kinds = 6 };

GemVO* inlaid(int place, int kind);  // null: none
int next(const GemVO& stone);        // 0: there is no better one
int requirement(int stone);          // the level, above 1000 the rebirth, that it takes
bool mayUse(int stone);

// The bag holds two more of its worth, in whatever stones; `whole`: even if one of them is as good as the
// next step itself.
bool suffices(const GemVO& stone, bool whole = true);
bool canRise(const GemVO& stone, bool whole = true);  // and the own level allows it
GemVO* better(int place, int kind);                   // the best of the bag, if it beats what is inlaid
bool waits(int place);                                // something can be done there

// Both ask the server, and tell in which slot (see SequenceUtil) another stone lies now.
Request& inlay(int place, int slot, Handler<int> told = {});  // that of the bag
Request& raise(int slot, Handler<int> told = {});             // that is inlaid there

}  // namespace SoulStones
