#pragma once
#include "realm/Realm.h"

// What can be done so many times a day. What somebody let go by yesterday can be bought back, if the table
// "back" has a price for it. Whoever keeps count begins anew with each day, and says then how often it was
// done on the last one. That is long ago when he was away, and yesterday he did nothing:
//   missable({.id = 10007, .count = [](Character& me) { escortOf(me); }, .award = awardOf});
//   noteMissed(me, 10007, aDay, {.day = escort["day"].i(), .done = escort["done"].i()});
struct Missable {
  int id = 0;                              // in the table "back"; 0: all dungeons, by their ids
  void (*count)(Character& me) = nullptr;  // looks at today's count
  // What one time gives, {award_item, award_num}; with the quest that it was.
  Value (*award)(Character& me, int id, int quest) = nullptr;
};
void missable(const Missable& missable);
struct Count {
  int day = 0, done = 0;  // 20261231
};
void noteMissed(Character& me, int id, int aDay, const Count& last, int quest = 0);

// The lists of an award with so many times the experience.
Value teachesMore(const Value& award, double times);
