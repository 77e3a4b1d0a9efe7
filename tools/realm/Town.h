#pragma once
#include <random>
#include <vector>

#include "Guest.h"
#include "base/Geometry.h"
#include "base/Value.h"

// Who is in the first town: the players, who see each other, and a few who always stroll there.
class Town : public Counted {
 public:
  explicit Town(Realm& realm);

  void enter(Guest& guest);  // hears who is there, and the others hear of it
  void walk(Guest& guest, const std::vector<Point>& cells);

 private:
  struct Visitor {
    Weak<Guest> guest;
    Value role;
  };
  struct Stroller {
    Value role;  // written like a character's
    Rect home;   // free cells
    int speed;
    int64_t rests;  // until then
  };
  void tick();
  void stroll(Stroller& stroller);
  void tell(const SimpleCmd& message, const Guest* but = nullptr);

  Realm& realm_;
  std::vector<Visitor> visitors_;
  std::vector<Stroller> strollers_;
  std::mt19937 chance_;
};
