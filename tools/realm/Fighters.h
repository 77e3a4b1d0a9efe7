#pragma once
#include "realm/Fights.h"

// Who fights by himself: beasts, pets, heroes and people, and also lamps and fires.
class Fighters {
 public:
  explicit Fighters(Crowd& crowd);

  void defend(Somebody& one, Somebody& foe);
  void shines(Somebody& lamp);
  void burns(Somebody& fire);

  // By a skill of somebody, in percent of his own blows.
  void summon(Somebody& master, int model, int percent);
  void burn(Somebody& master, Point middle, int percent, int seconds);
  bool callsFirst(const Somebody& master);  // he knows how to, and his own is not there

 private:
  bool charges(Somebody& one, Somebody& foe);
  bool uses(Somebody& hero, const Somebody& foe);
  std::vector<int64_t> aims(const Somebody& hero, const Somebody& foe, int skill);
  bool hasCalled(const Somebody& one);
  bool isStruck(const Somebody& hero, const Somebody& foe, const Somebody& other, int skill);
  int crowded(const Somebody& one, const Somebody& foe, Point cell);
  bool steps(Somebody& one, const Somebody& foe, std::initializer_list<Point> ways, int reach, int least);

  Crowd& crowd_;
  Fights& fights_;
};
