#pragma once
#include <vector>

#include "data/record/EquipVO.h"
#include "game/GlobalVar.h"

// The parts of the companion's suit. The server gives them levels; what each of these is worth says the table
// "boss_point".
namespace HeroSuit {

struct Part {
  int id = 0, lvl = 0;
};
inline std::vector<Part>& arrTejie = GlobalVar::fresh<std::vector<Part>>();  // by id

bool holds(const PropsVO& item);      // it belongs to that suit
int levelOf(int part);                // 0: it is not active
std::vector<int> property(int part);  // at its level, with what all complete ones add

}  // namespace HeroSuit
