#include "tips/HeroSuit.h"

#include <algorithm>

#include "data/table/Tables.h"
#include "tips/TooTipsUtil.h"

int HeroSuit::levelOf(int part) {
  auto found = std::ranges::find_if(arrTejie, [=](const Part& it) { return it.id == part && it.lvl > 0; });
  return found == arrTejie.end() ? 0 : found->lvl;
}

std::vector<int> HeroSuit::property(int part) {
  constexpr int withoutTheLast = 10;
  const int level = levelOf(part);
  std::vector<int> sum =
      TooTipsUtil::getproperArrByFac(Definitions::getBossPoint(part)[level - 1]["property"]);
  for (const Part& other : arrTejie) {
    const Value& levels = Definitions::getBossPoint(other.id);
    if (!levels.size() || other.lvl != int(levels.size())) continue;
    if (level == withoutTheLast && &other == &arrTejie.back()) continue;
    const std::vector<int> more = TooTipsUtil::getproperArrByFac(levels[levels.size() - 1]["property"]);
    sum.resize(std::max(sum.size(), more.size()));
    for (size_t i = 0; i < more.size(); ++i) sum[i] += more[i];
  }
  return sum;
}
