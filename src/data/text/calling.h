#pragma once
#include "data/text/ErrorUtil.h"

// The name of a class: 战士. 0: whichever.
inline std::string calling(int faction) {
  constexpr int names[] = {10110, 10072, 10073, 10074};
  return faction >= 0 && faction < 4 ? ErrorUtil::get(names[faction]) : "";
}
