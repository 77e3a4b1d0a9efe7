#pragma once
#include "data/record/EquipVO.h"

// Combat power: which of two pieces of equipment is better for a class.
namespace ZhanDouLi {

// `property` is a list by attribute: health, mana, then the least and the most of the three attacks and the
// two defences. What `regproperty` holds of it is left out. Class 0 is the own character's.
int equipZhanDouLi(std::vector<int> property, int faction, const std::vector<int>& regproperty = {},
                   const std::vector<StrengthVO::Recast>& chongzhu = {});

}  // namespace ZhanDouLi
