#pragma once
#include "data/record/DragVO.h"

// Whether the own character can use an item, and how slots show it.
namespace ItemUtil {

bool canUse(const TableKey& cid);  // its level is high enough
bool CanuseLvl(int itemlvl, int lvl, int tranLvl);
std::string levelText(int level);  // 40级, or 3转 for 1003
int highestLevel();                // nobody comes further

// True when it does NOT fit.
bool isEquJob(const PropsVO& item);
bool isEqupetSex(const PropsVO& item);
inline bool isEqupetJop(const PropsVO& item) { return isEquJob(item) || isEqupetSex(item); }
bool isItemJopOrSex(const TableKey& cid);

std::string getProColorStr(int color, bool big = false);  // the frame around it, "" without quality
int getItemCool(const TableKey& cid);                     // milliseconds

}  // namespace ItemUtil
