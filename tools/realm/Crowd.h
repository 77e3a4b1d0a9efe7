#pragma once
#include <map>
#include <random>
#include <set>
#include <vector>

#include "Guest.h"
#include "base/Geometry.h"
#include "base/Value.h"

// Who is in the scenes: the players, who see each other, people who stroll with their beasts, and what the
// tables put there: beasts, which come back when they are dead, and what is gathered. Each player hears of
// what is near.
class Crowd : public Counted {
 public:
  explicit Crowd(Realm& realm);

  void enter(Guest& guest);  // it is ready to see a scene
  void leave(Guest& guest);
  void walk(Guest& guest, const std::vector<Point>& cells);
  void tellOf(Guest& guest, int64_t id);                    // who is that?
  Value who(int64_t id);                                    // of those who stroll; none: nobody
  void strike(Guest& guest, SimpleMsg& attack, bool hits);  // it winds up, then it hits
  void tell(int64_t about, const SimpleCmd& message);       // to all who see him, and to himself

  // To another place, of whatever scene; the client follows.
  void send(Guest& guest, int scene, Point cell);

  // The record of one of the people; none: there is no such.
  Value stroller(const std::function<bool(const Value& role)>& fits);

  int pick(Guest& guest, int64_t drop);              // 0, or why not
  int gather(Guest& guest, int64_t node, bool has);  // it begins, then it has

  // Opens a scene that belongs to these players alone, as README.md tells. It ends when all its waves are
  // beaten, when its time is over, or when nobody is left in it; those who are still there go back.
  void open(const std::vector<Ref<Guest>>& players, const Value& plan);
  void goBack(Guest& guest);                                    // from there to where it came from
  std::function<void(const Value& rule, Guest& guest)> follow;  // what a plan's end brings

 private:
  struct Somebody {
    Value role;  // as characters are kept; what is no player has a `kind`
    int speed = 250;
    Weak<Guest> guest;          // of a player
    std::set<int64_t> sees;     // who the player was told of
    Rect home;                  // where the others stroll
    int64_t rests = 0;          // until then; a player until it heals on
    int64_t died = 0, foe = 0;  // when, and whom it fights
    int64_t room = 0;           // the private scene that it is in
    int64_t master = 0;         // whom it follows
  };
  struct Room {
    Value plan;
    size_t wave = 0;
    int64_t ends = 0;      // when its time is over
    int64_t goesBack = 0;  // when it is over; until then one may look around
    int64_t empty = 0;     // since when nobody is there
  };
  static SimpleCmd arrival(const Somebody& one);
  static bool near(const Somebody& a, const Somebody& b, int cells);
  Somebody& add(const char* kind, int model, int scene, Rect home);
  void people();
  void tables();
  void tick();
  void look(Somebody& player);
  void place(Somebody& one);
  void rise(Somebody& one);
  void stroll(Somebody& one);
  void follows(Somebody& one);
  void walk(Somebody& one, const std::vector<Point>& cells);
  void heal(Somebody& player);
  void defend(Somebody& beast, Somebody& foe);
  void wound(Somebody& one, Somebody& by, int amount);
  void drop(const Somebody& beast);
  void remove(int64_t id);
  void next(int64_t id, Room& room);
  void end(int64_t id, Room& room, bool won);
  Somebody* find(int64_t id);
  Somebody* find(const Guest& guest);

  Realm& realm_;
  std::vector<Somebody> all_;
  std::map<int64_t, Room> rooms_;
  int64_t lastId_ = 900000;
  std::mt19937 chance_;
};
