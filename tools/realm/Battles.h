#pragma once
#include "base/Loop.h"
#include "realm/Crowd.h"
#include "realm/Realm.h"

// Battles that many share. Whoever comes first calls one up; people of the realm take the seats that nobody
// wants. After a while of waiting the sides fight, until the time is over or one of them has won; then all
// may look at what came of it, and go back to where they came from.
//   battle({.id = 34000, .doors = {{8, 24}, {60, 24}}, .over = [](Battle& battle) { ... }});
struct Battle;
struct BattleRules {
  int id = 0;                // of its row in the table "battle"
  std::vector<Point> doors;  // where each side begins; with one of them everybody is for himself
  int seats = 6;             // on a side
  bool late = true;          // one may still come while it is fought
  int away = 8;              // seconds until the dead are back; 0: never, and it ends with the last foe
  int waits = 20, lasts = 180;
  bool strangers = false;  // from other servers: their sides are teams
  bool once = false;       // a day: whoever has his prize is let in no more
  void (*begins)(Battle& battle) = nullptr;
  void (*thinned)(Battle& battle) = nullptr;                                   // fewer stand, or it has begun
  void (*fell)(Battle& battle, const Value& dead, const Value& by) = nullptr;  // `by` has scored already
  void (*told)(Battle& battle, Guest& guest) = nullptr;                        // what a newcomer must know
  void (*over)(Battle& battle) = nullptr;               // tells players() how it went for them
  void (*enter)(Crowd& crowd, Guest& guest) = nullptr;  // where it is no battle, but has the same door
};
void battle(const BattleRules& rules);

struct Battle : Counted {
  struct Fighter {
    int64_t id = 0;
    std::string name;
    int side = 0, score = 0, beaten = 0;
    int gone = 0;  // seconds without a line
    bool out = false;
  };
  enum Phase { waiting, fighting, over };

  Battle(Realm& realm, Crowd& crowd, const BattleRules& rules);
  Fighter* find(int64_t id);
  const Value& row() const;              // of the table "battle"
  std::vector<Fighter> ranking() const;  // the best first
  bool stands(const Fighter& one) const { return !one.out && field->sides.contains(one.id); }
  int standing(int side = 0) const;  // of all
  bool hasFought(const Fighter& one) const { return field->fought.contains(one.id); }
  // He has struck somebody, fallen for good, or looked on to the end.
  bool took(const Fighter& one) const { return hasFought(one) || one.out || field->sides.contains(one.id); }
  // The records of those who play and have not left. Whoever has lost his line is among them.
  std::vector<Value> players();
  std::vector<Value> fought();         // and of those who fell, and have left since
  void tellAll(const SimpleCmd& end);  // and whoever comes back before all go
  void tellState(Guest& guest);
  void tellSides();
  void end();  // soon: nobody is taken away from under a blow
  void reward(int64_t player, const Value& things, const char* text);  // a letter with {cid, count} each

  Realm& realm;
  Crowd& crowd;
  const BattleRules& rules;
  const Ref<Rooms::Field> field = make<Rooms::Field>();
  std::vector<Fighter> fighters;
  Phase phase = waiting;
  int64_t until = 0;                  // this phase lasts
  int64_t winner = 0;                 // a side, or a fighter where there are none
  int64_t holder = 0;                 // who has what they fight for
  std::map<int64_t, SimpleCmd> ends;  // what each player reads then
  int stood = 0;                      // when they were last counted

 private:
  std::vector<Value> records(const std::function<bool(const Fighter&)>& fits);
};
