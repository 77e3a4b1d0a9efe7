#pragma once
#include "base/Handler.h"
#include "base/Value.h"

class BasicEngine3D;
class Mloading;

// What the program hands to the game.
struct GameStart {
  BasicEngine3D& engine;
  Ref<Mloading> loading;  // still on the screen; the game takes it away
  Value serverList;       // as the web service gave it
  Value parameters;       // of the start
};

// How the program finds the game. The module fills it when it is loaded; a program that has the game built
// in, as on phones that forbid loaded code and in tests, has it filled from the start.
struct GameModule {
  inline static Ref<Counted> (*start)(const GameStart& with) = nullptr;  // gives the running game
};
