#include "game/ZeroClear.h"

#include "data/time/ServerClock.h"
#include "game/Feature.h"
#include "ui/stage/App.h"

namespace {
// Looks at the clock each second: phones sleep over midnight, and the server sets its clock at any time.
class ZeroClear : public BaseControl {
 public:
  ZeroClear() { App::timer.doLoop(1000, on<&ZeroClear::second>(this)); }

 private:
  static int64_t today() {
    constexpr int64_t minute = 60'000, day = 24 * 60 * minute;
    return (ServerClock::calendar() - minute) / day;
  }
  void second() {
    if (int64_t now = today(); std::exchange(day_, now) < now) SendEvent(EventControl::zeroClear);
  }
  int64_t day_ = today();
};
const Feature feature = Feature().data<ZeroClear>(Feature::state);
}  // namespace
