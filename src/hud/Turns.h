#pragma once
#include "base/Handler.h"

// What the player is told of his own progress, one thing after the other.
//   Turns::take(Turns::skill, 3000, on<&SkillAlert::next>(this));
namespace Turns {
enum Turn { level, speech, power, skill, function, item, goal, news };  // in this order

// `show` runs when it is its turn, which it has for so many milliseconds. What has the same turn is shown
// with it, also if it comes later.
void take(Turn turn, int lasts, Handler<> show);
void end(Turn turn);  // the player has seen enough
// Something else has the player's eyes: for so long he hears of nothing but levels and speeches.
void hold(int milliseconds);
}  // namespace Turns
