#pragma once
#include "realm/Realm.h"

// What can be done so many times a day. Of the last day on which somebody was there, what he let go by can be
// bought back, if the table "back" has a price for it. Whoever keeps count begins anew with each day, and
// says then what was left:
//   missable({.id = 10007, .count = [](Character& me) { escortOf(me); }, .award = awardOf});
//   noteMissed(me, 10007, aDay - escort["done"].i());
struct Missable {
  int id = 0;                              // in the table "back"; 0: all dungeons, by their ids
  void (*count)(Character& me) = nullptr;  // looks at today's count
  // What one time gives, {award_item, award_num}; with the quest that it was.
  Value (*award)(Character& me, int id, int quest) = nullptr;
};
void missable(const Missable& missable);
void noteMissed(Character& me, int id, int times, int quest = 0);

// The lists of an award with so many times the experience.
Value teachesMore(const Value& award, double times);
