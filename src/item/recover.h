#pragma once
#include <vector>

#include "base/EventControl.h"
#include "data/table/VipRank.h"
#include "game/UserData.h"
#include "item/ItemAt.h"

namespace EventControl {
// Equipment that goes back for experience, wherever it lies, and how much that is.
inline constexpr Event<std::vector<ItemAt>, int> recover_equ{"recover_equ"};
}  // namespace EventControl

// What is had for so much experience of the table's, with the own rank's bonus.
inline int64_t recovered(int64_t experience) {
  return experience + int64_t(double(experience) * Definitions::getVipRank(own().vip)["huishou"].d());
}
