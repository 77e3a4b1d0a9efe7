#pragma once
#include "base/Value.h"

// Rows that follow a rule, from what a source says under "$item":
//
//   {"$item": [{"makes": {"1": {"name": "青石", "lvl": 1}, ...},
//               "kinds": {"102101100": {"name": "*剑", "gives": {"attack": [45, 9]}}, ...},
//               "all": {"type": 1}}]}
//
// Each kind comes in each make. The row's id is the sum of both keys, and its fields are those of both and of
// `all`; the make's name takes the place of "*", in `jid` its number, and `n` is that number in formulas (see
// Formula.h). With `sexes` there is one for men and one for women, side by side. `gives`
// becomes the attributes: so much, and so much more for each level (`power`, else `lvl`, else the number of
// the make), times what the quality is worth, unless the thing is `plain`. Equipment that can be strengthened
// also gets what each step adds, and its worth.
//
// Skills are written under "$skill", by id: {"name", "type" (whose), "level" at which one learns it,
// "remark", "hurt": [percent of a blow, more for each level] or "chance", "tells": what a level does, "*"
// being that number, ...}; all else is the row's own. Out of each come its seven levels, its breakthrough
// under id + 100, and the book that teaches it, for sale on the fifth shelf of the mall.
//
// `{"$gives": {"life": 100, "attack": [8, 11], "defence": 2}}` is the list of attributes that a step of
// growth gives to each class: `attack` to each its own, more to mages, and `life` less to them, `health` to
// all alike.
//
// Gives the source with the rows in place of the rules, and those of formulas.
Value byRule(const Value& source, const std::string& file);

// What rows can only say when all tables are there: rewards by their size (see Tiers.h), and the `price` of
// what the mall sells: players may ask three times as much of each other. What a beast with `stars` has by
// its level: a chief of one star lives five times as long, of two forty times. Whoever borrows another's
// drawing, by `jid`, has its voice; his `size` and `tint` are his own. The `music` of a scene is heard in all
// of it.
// {"$of": "battle.34000.show_item"} is what stands there, so that a calendar promises what its battle gives.
void settle(Value tables);
