#pragma once
#include <string>
#include <utility>
#include <vector>

// What the next step takes of all that grows with the own character, and whether it can be made now, by the
// tables and the own record alone. Windows show a step; red dots and guides ask whether it is ready.
namespace Growth {

struct Step {
  int level = 0;                                 // that it reaches; 0: there is none above
  int64_t gold = 0;                              // free or bound; see Purse
  std::vector<std::pair<int, int>> things = {};  // that it takes from the bag, and how many
  int64_t has = 0, needs = 0;                    // points, if it goes by them
  bool closed = false;                           // something else comes first
  int makes = 0;                                 // the item that takes the place of the one that is worn

  bool ready() const;       // but for the gold
  std::string why() const;  // it is not; "" when it is
  double part() const { return needs > 0 ? std::min(1., double(has) / double(needs)) : 0; }  // for a bar
};

Step rebirth();
Step shield();
Step merit();
Step wings();        // a try; some make a stage
Step lamp(int tab);  // of the furnace, see Goals::lamps
// That of the medal goes by what was achieved: Achievements::medal().

}  // namespace Growth
