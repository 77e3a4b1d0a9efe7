// Who wears the whole ring of steps walks faster.
#include "game/Feature.h"
#include "game/UserData.h"
#include "item/ItemDataManager.h"
#include "item/Rings.h"

namespace {

class StepRing : public BaseControl {
 public:
  StepRing() {
    pushMeagss(EventControl::upDateTejie, on(this, [] {
                 constexpr int usual = 250, faster = 275;
                 std::vector<Rings::Ring> all = Rings::all();
                 own().spd = !all.empty() && all[0].whole() ? faster : usual;
               }));
  }
};
const Feature feature = Feature().data<StepRing>(Feature::state);

}  // namespace
