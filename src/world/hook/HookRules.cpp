#include "world/hook/HookRules.h"

#include <vector>

#include "data/table/SkillConst.h"

using namespace SkillConst;

namespace {
constexpr int many = 2;

struct Wish {
  bool fits;
  int skill;
};
int firstOf(const std::vector<Wish>& wishes, const std::function<bool(int)>& usable) {
  for (auto [fits, skill] : wishes)
    if (fits && usable(skill)) return skill;
  return 0;
}
}  // namespace

HookRules::Deed HookRules::next(const Case& now) {
  if (now.dead || now.held) return rest;
  if (now.drop && (!now.hunts || now.wantsAll)) return pickUp;
  if (now.striking) return rest;
  if (now.aid) return strengthen;
  if (now.hunts) return rest;
  if (now.node) return now.walks ? rest : gather;
  if (now.foe) return fight;
  return now.walks ? rest : search;
}

int HookRules::skillFor(const Arms& now) {
  if (now.treasure) return now.treasure;
  switch (now.faction) {
    case warrior:
      return firstOf({{now.groups && now.around >= many, BANYUE}, {true, CISHA}, {true, BANYUE}}, now.usable);
    case mage:
      return firstOf({{now.groups && now.fireDue, HUOQIANG},
                      {now.groups && now.aroundFoe >= many, BINGPAOXIAO},
                      {true, LEIDIAN}},
                     now.usable);
    case taoist:
      return firstOf(
          {{now.groups && !now.poisoned, QUNTISHIDU}, {now.groups && !now.poisoned, SHIDU}, {true, HUOFU}},
          now.usable);
    default: return 0;
  }
}

int HookRules::aidFor(const Care& now) {
  switch (now.faction) {
    case warrior:
      return firstOf(
          {{now.first && !now.armed && now.second, LIEHUO}, {now.first && !now.armed && !now.second, ZHURI}},
          now.usable);
    case mage: return firstOf({{now.second && !now.shielded, MOFADUN}}, now.usable);
    case taoist:
      return firstOf({{now.second && !now.accompanied, ZHAOHUANSHU},
                      {now.second && !now.accompanied, ZHAOHUANXIAO},
                      {now.first && !now.guarded, FANGYU}},
                     now.usable);
    default: return 0;
  }
}
