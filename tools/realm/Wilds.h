#pragma once
#include <functional>
#include <map>

#include "realm/Somebody.h"

class Crowd;

// What the tables put into the scenes: beasts, which come back when they are dead and leave things behind,
// and what is gathered.
class Wilds {
 public:
  explicit Wilds(Crowd& crowd) : crowd_(crowd) {}

  int64_t come(int model, int scene, Point cell);    // a beast that stays there until it is dismissed
  void ambush(int64_t whom, int model, int count);   // beasts come at him, or it
  int awayFor(int model, int scene);                 // seconds until that chief is back; 0: he is there
  SimpleCmd& writeChiefs(SimpleCmd& to, int scene);  // who they are, and the seconds until each is back

  int pick(Guest& guest, int64_t drop);               // 0, or why not
  int gather(Guest& guest, int64_t plant, bool has);  // it begins, then it has
  void stopGathering(const Guest& guest);
  std::function<int(Guest& guest, int scene)> digs;  // who may gather no more there: 0, or why not

  // For the crowd.
  void fill();
  void rises(Somebody& dead);
  int64_t returnOf(const Somebody& fallen);
  void drop(const Somebody& beast, int64_t owner);

 private:
  struct Pass {  // of gathering
    int64_t node = 0, since = 0;
  };
  int64_t backAt(const Somebody& dead);

  std::map<int64_t, Pass> passes_;  // by player
  Crowd& crowd_;
};
