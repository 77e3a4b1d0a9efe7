#pragma once
#include "data/TableKey.h"

namespace ItemConst {

// What an id of the tables stands for; told by its first digits.
enum Type { equipment = 1, props, gem, skill, monster, npc = 8, statue, monsterSkill = 491, gathering = 509 };
inline int getItemtype(const TableKey& cid) {
  int first = Value(std::string_view(cid).substr(0, 3)).i();
  if (first == gathering || first == monsterSkill) return first;
  return first < 100 ? props : first / 100;
}

}  // namespace ItemConst
