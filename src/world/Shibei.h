#pragma once
#include "data/AnData.h"
#include "game/BaseControl.h"
#include "world/Thing.h"

// A stone tablet. It stands where a chief lives while he is away, and tells when he comes back.
class Shibei : public Thing {
 public:
  explicit Shibei(Ref<NpcShibeiData> data);
  void setWait(int seconds);  // 0: he is there
  void update(double milliseconds) override;

 private:
  NpcShibeiData& record() const { return static_cast<NpcShibeiData&>(*data); }
  void onEnterView() override;

  int64_t back_ = 0;  // when he comes
};

namespace EventControl {
inline constexpr Event<> sgetmosterfash{"sgetmosterfash"};      // who of the chiefs is away by now?
inline constexpr Event<> player_jymonster{"player_jymonster"};  // a chief has gone, or is back
}  // namespace EventControl

// Asks when the chiefs of the scene come back, whenever that may have changed, and tells their tablets.
class Elites : public BaseControl {
 public:
  Elites();
  static bool isAway(int beast);

 private:
  void look();
};
