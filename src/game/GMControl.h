#pragma once
#include <map>
#include <string>
#include <vector>

#include "game/BaseControl.h"

// Lines of the chat that begin with "@" are commands. Some act here, for those who develop and test; every
// other one goes to the game server, which decides what it means and who may give it.
class GMControl : public BaseControl {
 public:
  GMControl();
  inline static Weak<GMControl> instance;  // while somebody plays

  // The chat hands each line over twice: as typed, and, when its own checks let the line through, to be sent.
  // True when it was a command of this client.
  bool Cheek(std::string line, bool clientPass);

  using Words = std::vector<std::string>;  // what follows the command
  //   static const GMControl::Command who("who", [](const Words& words) { ... });
  struct Command {
    Command(std::string name, void (*act)(const Words& words));
  };
};

// A number among the words, within these bounds; what is missing or none reads as `usual`.
int number(const GMControl::Words& words, int usual, int least, int most);
