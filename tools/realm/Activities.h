#pragma once
#include "Character.h"

// Activities, whose settings stand among the blocks (README.md) under their ids. How far a character is with
// the rewards follows from what it did; a claim gives `award` x `awardNum` of that row and is remembered. An
// activity that waits for a level, for ingots or for time online needs no more than its settings. Others say
// among their rules what is special about them:
//   activity({.id = 1004, .daily = true, .beyond = [](Character& me, const Value&) { ... }});
struct Activity {
  int id = 0;
  int first = 0;                      // the number of the first reward in a claim
  bool daily = false, again = false;  // its rewards can be had every day; any number of times
  bool whole = false;  // the settings hold one reward: all of `award`, strengthened as `equip_strong` says
  const char *counts = "awardNum", *limits = "awardLimit";  // what its settings call them
  // Whether it has earned that one. None: by the lists "level" or "awardlvl", "online" (minutes of today) and
  // "everyday" (ingots recharged today), as far as the settings have them.
  bool (*reached)(Character& me, const Value& settings, int row) = nullptr;
  // The cells around those of the rewards.
  std::vector<int> (*before)(Character& me, const Value& settings) = nullptr;
  std::vector<int> (*beyond)(Character& me, const Value& settings) = nullptr;
  // Takes what it costs; else a code that refuses the claim.
  int (*pay)(Character& me, const Value& settings, int row) = nullptr;
};
void activity(const Activity& activity);

// Somebody has bought ingots, here or away: he gets them, and they count for the day, in all, and for his VIP
// level. What comes on top is bound, and counts for nothing.
void recharged(Realm& realm, Value role, int ingots, int extra = 0);
