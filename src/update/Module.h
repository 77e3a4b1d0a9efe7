#pragma once
#include <string>

#include "update/VerLoader.h"

// Code that comes after the program's start: the game itself, and whatever a script adds to it.
namespace Module {

enum class State {
  runs,
  missing,  // it cannot be had, or the publisher has not signed it
  newer,    // it wants another program
  broken
};

// Loads a file of VerLoader's with its signature, and runs it.
void load(const std::string& address, Handler<State> done, VerLoader::Progress progress = {});

}  // namespace Module
