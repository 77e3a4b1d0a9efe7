#include "game/ItemUtil.h"

#include "base/Type.h"
#include "data/table/Level.h"
#include "game/UserData.h"

bool ItemUtil::canUse(const TableKey& cid) {
  const ItemRow& item = Definitions::getItem(cid);
  return item && own().reached(item.lvl);
}

bool ItemUtil::isEquJob(const PropsVO& item) { return item.job && item.job != own().faction; }
bool ItemUtil::isEqupetSex(const PropsVO& item) { return item.sex && item.sex != own().gender; }
bool ItemUtil::isItemJopOrSex(const TableKey& cid) {
  const ItemRow& item = Definitions::getItem(cid);
  return !item || (item.job && item.job != own().faction) || (item.sex && item.sex != own().gender);
}

std::string ItemUtil::getProColorStr(int color, bool big) {
  return color ? (big ? "tx_item60_" : "tx_item40_") + std::to_string(color - 1) : "";
}
int ItemUtil::getItemCool(const TableKey& cid) { return Definitions::getProp(cid).cool; }

// For scripts.
static bool CanuseLvl(int itemlvl, int lvl, int tranLvl) { return Level(itemlvl).reachedWith(lvl, tranLvl); }
static const Type& type =
    Type::add("ItemUtil")
        .scripts()
        .method<&ItemUtil::getProColorStr>("getProColorStr", false)
        .method<&CanuseLvl>("CanuseLvl")
        .members<&ItemUtil::canUse, &ItemUtil::isEquJob, &ItemUtil::isEqupetSex, &ItemUtil::isEqupetJop,
                 &ItemUtil::isItemJopOrSex, &ItemUtil::getItemCool>();
