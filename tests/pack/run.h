#pragma once
#include "Command.h"

// Runs a command of the pack builder and gives what it complains about.
inline std::string run(const std::string& name, const Arguments& arguments) {
  for (const Command* command : commands())
    if (command->name == name) {
      try {
        command->run(arguments);
        return "";
      } catch (const Failure& failure) {
        return failure.text;
      }
    }
  return "no such command";
}
