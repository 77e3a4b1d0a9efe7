#pragma once
#include "data/table/Tables.h"

// What a VIP level brings; nothing for who has none. The table begins with the first level.
namespace Definitions {
inline const Value& getVipRank(int level) { return getVIP("vip_item")[level - 1]; }
}  // namespace Definitions
