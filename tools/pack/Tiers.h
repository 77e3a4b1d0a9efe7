#pragma once
#include "base/Value.h"

// Rewards are given by their size, so that the whole game pays alike. A row says
//
//   {"level": 30, "$tier": 3}                 what a reward of the third size holds at its level
//   {"$tier": [3, 30, 210200092]}             the same for level 30, with this thing; several share the worth
//   {"$tier": [3, 30, "day 2"]}               with the thing of a Tuesday
//   {"$tier items nums": [2]}                 under these names, and for whoever comes, whatever his level
//
// and gets `award_item` and `award_num`. Sizes go from 1 to 5. Things count by what the mall asks for them;
// who is too young for one gets 强化石 in its place.
//
// Gives the source with the rewards in place of the sizes. `tables` has what they are reckoned by: `item`,
// `mall` and `title`.
Value rewarded(const Value& source, const Value& tables);

// In ingots, what the mall asks for one; three bound ones are worth two. 0: it does not sell that.
double priceOf(int item, const Value& mall);
