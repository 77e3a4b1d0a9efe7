#pragma once
#include "data/table/SkillConst.h"
#include "data/table/TableKey.h"

// What the own character can do with its skills.
namespace SkillUtil {

int haveSkillMax(int skill);  // the advanced form, once it is learned

// `usable`, or the key of the text that says why not.
enum {
  usable = 1,
  notLearned = 0,
  noMana = -1310,
  cools = -1354,
  crossed = -1403,  // a blow met the own death or the way to another scene: the player knows why
  noTreasure = -1351,
  heroAway = 1900160,  // the first treasure strikes together with him
  heroFell = -1509
};
int canuseSkill(int skill);

bool isCisha();             // by chance a warrior strikes once more
void startCool(int skill);  // all treasures cool together

}  // namespace SkillUtil
