#pragma once
#include <string>
#include <vector>

#include "base/EventControl.h"
#include "people/WarVar.h"

// The battle that the own character is in, as its server told it.
struct Battlefield {
  int scene = 0;  // where it is fought; 0: nobody has told of one
  WarVar::Phase phase = WarVar::Phase::waits;
  int64_t until = 0;  // the server's second at which this ends; 0: unknown
  int score = 0;
  struct Fighter {
    std::string name;  // with its server: two may share the rest
    int score = 0, side = 0;
  };
  std::vector<Fighter> best;
  int winner = 0;      // the side whose lamp burns longer; 0: none has gone out
  int points[2] = {};  // what the sides have

  static Battlefield& now();
};

Value prizesOf(const Value& pairs);  // [id, count] each

// What lives in the heart of the maze is for those who came first.
namespace Maze {
int& place();    // which one the own character was today; 0: it is not known
Value prizes();  // for that place
}  // namespace Maze

inline constexpr Event<int> into_Battlefield{"into_Battlefield"};  // its scene
inline constexpr Event<> zhenying_exit{"zhenying_exit"};
inline constexpr Event<> battlefieldChanged{"battlefieldChanged"};
