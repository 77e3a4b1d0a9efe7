#pragma once
#include <vector>

#include "data/EquipVO.h"

// The potions of the bag.
namespace ChiyaoControl {
enum Kind { AddHp, AddMp };
std::vector<PropsVO*> getYao(Kind kind);  // those that can be drunk now, the best first
bool owns(Kind kind);                     // any, be it that it cools
}  // namespace ChiyaoControl
