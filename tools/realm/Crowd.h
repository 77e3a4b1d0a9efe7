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
  void tellOf(Guest& guest, int64_t id);                    // who is that?
  void strike(Guest& guest, SimpleMsg& attack, bool hits);  // it winds up, then it hits
  void tell(int64_t about, const SimpleCmd& message);       // to all who see him, and to himself

 private:
  struct Somebody {
    Value role;  // as characters are kept; beasts have a model
    int speed = 250;
    Weak<Guest> guest;          // of a player
    std::set<int64_t> sees;     // who the player was told of
    Rect home;                  // free cells, where the others stroll
    int64_t rests = 0;          // until then; a player until it heals on
    int64_t died = 0, foe = 0;  // when, and whom it fights
  };
  void tick();
  void look(Somebody& player);
  void place(Somebody& one);
  void rise(Somebody& one);
  void stroll(Somebody& one);
  void walk(Somebody& one, const std::vector<Point>& cells);
  void heal(Somebody& player);
  void defend(Somebody& beast, Somebody& foe);
  void wound(Somebody& one, Somebody& by, int amount);
  Somebody* find(int64_t id);

  Realm& realm_;
  std::vector<Somebody> all_;
  std::mt19937 chance_;
};
