#pragma once
#include <vector>

#include "data/table/TableKey.h"

// Treasures, and the skills that they bring. Together with the hero companion the first of these becomes a
// joint one: 462000013 of a warrior and a taoist.
namespace ZhenBao {

extern int& heroClass;  // of the companion; 0: there is none

std::vector<int> isZhenbaoId();  // all treasures
int isZhenbao(int skill);        // the treasure that brings it, 0 none does
bool isZhenbaoSkillId(int skill);
int isZhenBaoJin(int skill);       // what is cast for it now
int isZhenBaoZhuanJin(int skill);  // and the other way round
inline bool isHejiSkill(int skill) { return skill / 1'000'000 == 462 && skill % 100 > 10; }

}  // namespace ZhenBao
