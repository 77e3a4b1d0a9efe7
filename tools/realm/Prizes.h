#pragma once
#include "realm/Crowd.h"
#include "realm/Realm.h"

// What is won by those who stand highest when an entry of the settings ends. A letter brings it to each
// player who was there while the entry ran, also to who is away by then:
//   contest({.entry = 8103, .title = "充值排行", .winners = [](Realm& realm, const Value& settings) {
//     return byPlace(realm, PaihangVo::recharged, settings["award"], settings["awardNum"], bands);
//   }});
struct Winner {
  int64_t id = 0;
  Value items, counts;
};
struct Contest {
  int entry = 0;
  const char* title = "";
  std::vector<Winner> (*winners)(Realm& realm, const Value& settings) = nullptr;
};
void contest(const Contest& contest);

// A ranking whose rows of prizes are for a place each, or as `bands` for the places 1, 2, 3, 4 to 10 and 11
// to 20. Whoever has less than that gets none.
enum Rows { places, bands };
std::vector<Winner> byPlace(Realm& realm, int ranking, const Value& items, const Value& counts, Rows rows,
                            int least = 0);

// Rankings without an end pay on Mondays at midnight. `week` is the one that is over: a realm on which nobody
// plays sleeps, and may wake up some weeks later.
int weekOf(const Realm& realm);
void everyWeek(void (*ends)(Realm& realm, int week));

// Money goes into the letter's purse, things lie in it.
void mailPrize(Realm& realm, int64_t to, const char* title, const Value& items, const Value& counts);

// The best first, each with his value; whoever has none is not on the list. `faction` 0: of all classes.
std::vector<std::pair<int, Value>> ranking(Crowd& crowd, int type, int faction);
