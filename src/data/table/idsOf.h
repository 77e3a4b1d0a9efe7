#pragma once
#include <algorithm>
#include <vector>

#include "base/Value.h"

// The numbers of a table's rows, lowest first, in whatever order it has them.
inline std::vector<int> idsOf(const Value& table) {
  std::vector<int> all;
  for (auto [id, row] : table.items()) all.push_back(Value(id).i());
  std::ranges::sort(all);
  return all;
}
