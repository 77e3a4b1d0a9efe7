#pragma once

// Where a piece of equipment is worn: `part` of its record. Some names share a place.
namespace EqConst {
enum Part {
  WEAPON = 1,
  CLOTHING,
  HEAD,
  RING,
  SHOES,
  SHOUZHUO,  // bracelet
  NECK = 8,
  TROUSERS = 8,
  TRINKET = 10,
  HUYU = 10,
  MEDAL = 12,
  WING = 14,
  Mounts = 15,
  XIEFU = 15,
  HUNZHU = 16,  // soul bead
  DUNPAI = 17,  // shield
  BAOSHI = 18,  // gem
  SHIZ = 29,    // fashion
  HUANWU = 30
};
inline bool isLamp(int part) { return part >= XIEFU && part <= BAOSHI; }  // of the furnace
// The others stay on until another takes their place.
inline bool comesOff(int part) {
  return (part > 0 && part < MEDAL && part != HUYU) || (part >= 19 && part <= 23) ||
         (part >= 25 && part <= 28) || part == 31 || part == 32;
}
// These have grades in place of a level.
inline bool isGraded(int part) { return isLamp(part) || part == HUYU || part == MEDAL; }
}  // namespace EqConst
