#pragma once
#include <random>
#include <set>
#include <vector>

#include "Guest.h"
#include "base/Geometry.h"
#include "base/Value.h"

// Who is in the scenes: the players, who see each other, and some people and beasts that stroll. Each player
// hears of those that are near.
class Crowd : public Counted {
 public:
  explicit Crowd(Realm& realm);

  void enter(Guest& guest);  // it is ready to see a scene
  void leave(Guest& guest);
  void walk(Guest& guest, const std::vector<Point>& cells);
  void tellOf(Guest& guest, int64_t id);  // who is that?

 private:
  struct Somebody {
    Value role;  // as characters are kept; beasts have a model
    int speed = 250;
    Weak<Guest> guest;       // of a player
    std::set<int64_t> sees;  // who the player was told of
    Rect home;               // free cells, where the others stroll
    int64_t rests = 0;       // until then
  };
  void tick();
  void look(Somebody& player);
  void stroll(Somebody& one);
  void walk(Somebody& one, const std::vector<Point>& cells);

  Realm& realm_;
  std::vector<Somebody> all_;
  std::mt19937 chance_;
};
