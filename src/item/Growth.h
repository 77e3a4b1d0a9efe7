#pragma once
#include <string>
#include <utility>
#include <vector>

#include "base/Value.h"

namespace Rings {
struct Ring;
}

// What the next step takes of all that grows with the own character, and whether it can be made now, by the
// tables and the own record alone. Windows show a step; red dots and guides ask whether it is ready.
namespace Growth {

struct Step {
  int level = 0;                                 // that it reaches; 0: there is none above
  int64_t gold = 0;                              // free or bound; see Purse
  std::vector<std::pair<int, int>> things = {};  // that it takes from the bag, and how many
  int64_t has = 0, needs = 0;                    // points, if it goes by them
  int64_t carried = 0;                           // that things in the bag would give
  bool closed = false;                           // something else comes first
  int makes = 0;                                 // the item that takes the place of the one that is worn

  bool ready() const;       // but for the gold
  bool reachable() const;   // the same, once what the bag holds has become points
  std::string why() const;  // it is not; "" when it is
  double part() const { return needs > 0 ? std::min(1., double(has) / double(needs)) : 0; }  // for a bar
};

Step enhancement();  // of the piece that takes the fewest stones
Step infusion();     // and of the one that takes the least spirit
Step rebirth();
Step shield();
Step merit();
Step renown();                       // among the servers
Step wings();                        // a try; some make a stage
Step lamp(int tab);                  // of the furnace, see Goals::lamps
Step treasure(int place);            // see ZhenBao; one that is not worn yet chooses its owner
Step ring(const Rings::Ring& ring);  // its next piece
Value renownRow(int64_t level);      // of its table, in the order of what they take; none: there is no such
// That of the medal goes by what was achieved: Achievements::medal().

}  // namespace Growth
