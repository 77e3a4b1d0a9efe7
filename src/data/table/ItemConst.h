#pragma once
#include <algorithm>

#include "data/table/TableKey.h"

namespace ItemConst {

// What an id of the tables stands for; told by its first digits.
enum Type { equipment = 1, props, gem, skill, monster, npc = 8, statue, monsterSkill = 491, gathering = 509 };
inline int getItemtype(const TableKey& cid) {
  int first = Value(std::string_view(cid).substr(0, 3)).i();
  if (first == gathering || first == monsterSkill) return first;
  return first < 100 ? props : first / 100;
}

// Items that code knows by name.
enum Cid {
  WanNianXueShuang_CID = 210200003,  // potions that are drunk by themselves, and packs of them
  WanNianXueShuangBao_CID = 210200004,
  DAHUANDAN_CID = 210200005,
  TaiYangShuiBao_CID = 210200023,
  CHUANSONG_CID = 210200010,  // home
  RandomCS_CID = 210200011,   // anywhere on the map
  feather = 210200019,        // for wings
  lintoken = 210200074,       // applies for the siege
  Gaiming = 210200075,        // another name
  ZhuanshengMin = 210200103,  // cultivation for a rebirth
  ZhuanshengMax = 210200104,
  WaBaoLing = 210200113,  // a draw of the treasure hunt
  Fuhuo = 210200114,      // a level
  hanghuizijin = 210200140,
  hanghuizijin1 = 210200360,
  hanghuigongxian = 210200141,  // these three give something to the guild
  Zhuanshenitem = 250300052,
  HTKS = 250300078  // enhances
};

// What the mine gives, the best last.
inline constexpr int ores[] = {250300073, 250300074, 250300075, 250300076, 250300077};
inline constexpr int crystal = ores[4];
inline bool isOre(const TableKey& cid) { return std::ranges::count(ores, Value(std::string_view(cid)).i()); }

}  // namespace ItemConst
