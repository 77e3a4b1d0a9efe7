#pragma once
#include <stdexcept>

// What goes wrong in a script's text or while it runs. It ends the method it happens in, never the game.
struct ScriptError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// A script that used up its steps. No method of its own can go on after it.
struct ScriptRunaway : ScriptError {
  using ScriptError::ScriptError;
};
