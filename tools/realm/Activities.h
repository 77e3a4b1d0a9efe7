#pragma once
#include "realm/Character.h"

// Activities, whose settings stand among the blocks (README.md) under their ids. How far a character is with
// the rewards follows from what it did; a claim gives `award` x `awardNum` of that row and is remembered. An
// activity that waits for a level, for ingots or for time online needs no more than its settings. Others say
// among their rules what is special about them:
//   activity({.id = 1004, .daily = true, .beyond = [](Character& me, const Value&) { ... }});
struct Activity {
  int id = 0;
  int first = 0;                      // the number of the first reward in a claim
  bool daily = false, again = false;  // its rewards can be had every day; any number of times
  bool rounds = false;  // they begin anew on the day after the last one was taken, as kept under "round"
  int parts = 1;        // its lists come in so many parts; a claim names the part, then the row in it
  bool tells = false;   // its states follow each claim, unasked
  bool brief = false;   // states behind the last one that was reached are left out
  bool sold = false;    // each can be bought at any time, so none is told as open
  const char* price = nullptr;  // what the settings call that of all of them, paid once by a claim of 0
  // When it ends, a letter with this title brings what was earned and not taken. None: it is gone.
  const char* owed = nullptr;
  bool whole = false;  // the settings hold one reward: all of `award`, strengthened as `equip_strong` says
  const char *counts = "awardNum", *limits = "awardLimit";  // what its settings call them
  // Whether it has earned that one. None: by the lists "level" or "awardlvl", "online" (minutes of today) and
  // "everyday" (ingots recharged today), as far as the settings have them.
  bool (*reached)(Character& me, const Value& settings, int row) = nullptr;
  // Whether it had that one without a claim.
  bool (*had)(Character& me, const Value& settings, int row) = nullptr;
  // The lists {award, awardNum}, where the settings spell them otherwise.
  Value (*lists)(Character& me, const Value& settings) = nullptr;
  // The cells around those of the rewards; with parts one before each.
  std::vector<int> (*before)(Character& me, const Value& settings) = nullptr;
  std::vector<int> (*beyond)(Character& me, const Value& settings) = nullptr;
  // What a claim does in place of all that; 0, or why not.
  int (*claim)(Character& me, const Value& settings, int number) = nullptr;
  // Takes what it costs; else a code that refuses the claim.
  int (*pay)(Character& me, const Value& settings, int row) = nullptr;
};
void activity(const Activity& activity);

// Tells how far somebody is with it, unasked.
void tellStates(Realm& realm, Guest& guest, int activity);

// What a character has done with one: `taken` by row, `last` the date of that, the `round` from 0, and on
// which day of the server it was `bought`.
Value kept(Character& me, int activity);
// The same for one that comes again and again: its settings say since when, and each time he begins anew.
Value kept(Character& me, int activity, const Value& settings);

// What somebody has recharged from that midnight on, which is in milliseconds since 1970.
int ingotsSince(const Value& role, int64_t midnight);
// On how many days somebody has recharged so many ingots, since that date.
int daysRecharged(const Character& me, int least, int since = 0);

// Somebody has bought ingots, here or away: he gets them, and they count for the day, in all, and for his VIP
// level. What comes on top is bound, and counts for nothing.
void recharged(Realm& realm, Value role, int ingots, int extra = 0);
