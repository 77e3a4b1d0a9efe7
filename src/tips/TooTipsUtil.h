#pragma once
#include "data/record/EquipVO.h"

// What items, sets and titles add to a character, as rows of lists. Attributes go by their place in a
// record's `property`: health, mana, the least and the most of three attacks and two defences, then 12 to 19.
// A class of 0 stands for all of them, and -1 for that of the own character.
namespace TooTipsUtil {

std::string needDesc(int attribute);  // its name; of a range that of its first place, "" for other places
std::string eqdescArr(int part);      // of a recast line: ends of ranges have names of their own
std::string valueOf(int attribute, int value);  // some are hundredths of a percent

// {part, name, value} for each attribute that is there: the `Stat`s of a list. Only attacks of that class.
Value getNeedProArr(const std::vector<int>& property, int faction = 0);
// The same with `gain` and `up`, against something else that could be had.
Value compared(const std::vector<int>& property, const std::vector<int>& other);
// What there is now, with `gain` and `up` for what the next step brings.
Value gains(const std::vector<int>& now, const std::vector<int>& next);
Value getEqXlStr(const std::vector<StrengthVO::Recast>& lines);

// A table's attributes, each a number or a list of one for each class.
std::vector<int> getproperArrByFac(const Value& property, int faction = -1);
// The same for pages with little room: without mana, and without the attacks of other classes.
std::vector<int> ofClass(const Value& property, int faction = -1);

// 40级, 3转; furnace parts 3阶2级, medals 3阶. Red is what the own character has not reached.
std::string levelName(int lvl);
std::string gradeName(const PropsVO& item, int grade);

// How far what somebody wears has come towards a common bonus.
struct SuitSummaryVO {
  std::string str1;              // what it is called
  int lvl = 0, nextlvl = -1;     // the stage that is being collected, and the one after; -1: there is none
  int num = 0, maxnum = 0;       // how many pieces have reached it, of how many
  std::string str2, str3;        // the names of both stages
  Value tabArr = Value::list();  // the places of the body: {name, ishave}
  Value proArr = Value::list(), nextProArr = Value::list();  // what the stages give, as getNeedProArr()
};
using Worn = std::vector<Ref<EquipVO>>;
SuitSummaryVO newTaoZhuangTips(const Worn& worn, int faction);  // pieces of one grade
SuitSummaryVO newQianghuaTips(const Worn& worn, int faction);   // pieces that are enhanced
SuitSummaryVO getSLobj(const Worn& worn, int faction);          // the four lamps of the furnace

}  // namespace TooTipsUtil
