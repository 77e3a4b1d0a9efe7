#pragma once
#include "data/record/EquipVO.h"

// What can be made of what, by the tables "foundry_new" and "foundry".
struct Recipe : Counted {
  // One thing that it takes. Equipment that was enhanced is never taken; what was infused, washed or
  // blessed comes last.
  struct Thing {
    int cid = 0, count = 0;  // cid 0: any equipment
    int from = 0;            // of this level up to nine more
    std::string name = {};
    bool anyBook = false;  // that teaches a skill

    int have() const;
    // What would go and may be missed: pieces that somebody has worked on, and whichever books.
    std::vector<const PropsVO*> missed() const;
  };

  // `request` is what asks the server for it: an id and its fields.
  Recipe(int item, const Value& row, std::vector<int> request);

  bool ready() const;
  bool isKnown() const;  // it makes a book of nothing new
  bool takesBooks() const { return !things.empty() && things[0].anyBook; }

  int item;
  std::vector<Thing> things;
  std::vector<int> request;
  int teaches = 0;  // a skill, where any book is taken for it
  static constexpr int any = -1, untold = -2;
  int left = any;  // to be had today
};
