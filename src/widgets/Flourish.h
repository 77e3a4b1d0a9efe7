#pragma once
#include <string>

#include "ui/UIBase3D.h"

// Light over a control, as large as it: what the player did there has come out well, or badly. It is in
// nobody's way, and goes with the control.
//   Flourish::play(*slot, succeeded ? Flourish::won : Flourish::failed);
namespace Flourish {

enum Kind {
  won,     // a deed that might have failed
  failed,  // the light goes out
  risen,   // somebody or something is a level, a stage or a rank higher
  lit,     // one of several is there now: a lamp, a star, a stone in its place
  glow,    // something waits here, or is the best of all
  pressed  // what is struck with, again and again
};

void play(UIBase3D& over, Kind kind);                  // once; from the beginning, if it plays there already
void play(UIBase3D& over, const std::string& effect);  // any other one of the game
void keep(UIBase3D& over, bool burns, Kind kind = glow);  // over and over, for as long as that holds

}  // namespace Flourish
