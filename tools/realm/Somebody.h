#pragma once
#include <map>
#include <set>
#include <vector>

#include "base/Geometry.h"
#include "base/Value.h"
#include "realm/Guest.h"

// Whoever and whatever is in a scene.
struct Somebody {
  // Kept in the record, where a player's has none.
  enum Kind { player, person, beast, plant, drop, fire, pet, hero, cart, lamp };
  struct State {
    int64_t ends = 0, next = 0;  // when it acts again
    int value = 0;
    int64_t by = 0;
  };
  static constexpr int lies = 3500;             // milliseconds that the dead are seen
  static constexpr int millisPerStep = 66'000;  // by the speed

  Value role;  // as characters are kept
  int speed = 250;
  Weak<Guest> guest;       // of a player
  std::set<int64_t> sees;  // who the player was told of
  Rect home;               // where the others stroll
  int homeScene = 0;
  int64_t rests = 0;          // until then; a player until it heals on
  int64_t died = 0, foe = 0;  // when, and whom it fights
  int64_t returns = 0;        // of a chief with hours of his own: by the realm's clock
  int64_t room = 0;           // the private scene that it is in
  int64_t master = 0;         // whom it follows
  int64_t caller = 0;         // who has summoned it: its master, or his hero
  bool once = false;          // it came for its foe alone, and never again
  std::vector<Point> way;     // what lies before it: it goes on unless somebody strikes it
  int percent = 100;          // of his blows
  int64_t next = 0;           // when it burns or heals on, or turns to another foe
  int spent = 0;              // of its mana
  std::map<int, State> states;
  std::map<int, int64_t> cools;     // skills and things, until then
  std::multimap<int, int64_t> due;  // skills that began, and states that arm: they may land until then
  std::map<int64_t, int64_t> hurt;  // of a beast: by whom, and how much

  Kind kind() const { return Kind(role["kind"].i()); }
  int64_t id() const { return role["id"].l(); }
  int64_t side() const { return master ? master : id(); }  // for whom it fights
  int model() const { return role["model"].i(); }
  int scene() const { return role["scene"].i(); }
  Point cell() const { return {role["x"].d(), role["y"].d()}; }
  void stand(Point cell);
  bool isNear(const Somebody& other, int cells) const;  // but not so far
  int health() const;                                   // when nobody has hurt it
  int stepTime() const;
  SimpleCmd arrival() const;       // tells a player that it is there
  SimpleCmd statesToTell() const;  // and what it is under
};

SimpleCmd& writeCell(SimpleCmd& to, const Value& role);
int distance(const Value& a, const Value& b);  // in cells, of whatever scene
