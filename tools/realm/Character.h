#pragma once
#include "Guest.h"
#include "base/Value.h"

// A character in play: what it owns, kept in the realm's state. Every change is told to its client at once.
class Character {
 public:
  Character(Realm& realm, Guest& guest);

  Value data;  // none when the guest plays no character

  // Money is "yb" (ingots), "bdyuanbao" (bound ingots), "money" (gold) or "gift" (bound gold).
  void earn(std::string_view kind, int amount);
  bool pay(std::string_view kind, int amount);  // false when there is too little, and nothing is taken

  // Items lie in containers, by their sequence numbers: 20001 is the bag's first cell.
  static constexpr int bag = 20000, cells = 35;
  void give(int item, int count = 1);
  bool take(int item, int count = 1);  // from the bag
  void sendContainer(const SimpleMsg& request, int base);

  void setLevel(int level);
  void learn(int experience);

  void writeRecord(SimpleCmd& to) const;                    // its line in the role list
  void writeAll(SimpleCmd& to) const;                       // its own record when it enters the game
  static void writeWorn(SimpleCmd& to, const Value& role);  // weapon, clothes, mount, wings
  static int healthOf(int level) { return 700 + level * 100; }

  Int64 id() const;

 private:
  void tellMoney();
  Realm& realm_;
  Guest& guest_;
};
