#pragma once
#include <functional>

#include "base/EventControl.h"
#include "base/Int64.h"
#include "data/record/EquipVO.h"
#include "data/table/SequenceUtil.h"
#include "item/ItemAt.h"

// A change of what the own character holds.
struct ItemUpdateVO {
  enum Type { add, remove } type;
  int tsType = 0;  // why
  int changenum = 0;
  int seq = 0;     // which slot, see SequenceUtil
  Ref<DragVO> vo;  // what was added
};

// UPDATE_AFTER_ITEMCHANGE and eqdata_update come once for all changes of a frame; the others say what each
// was. Places of lists are counted from 0, those of the body are its parts, see EqConst.
namespace EventControl {
inline constexpr Event<int> s_itemlistbuyseq{"s_itemlistbuyseq"};  // asks for all that lies there
inline constexpr Event<> UPDATE_AFTER_ITEMCHANGE{"UPDATE_AFTER_ITEMCHANGE"};
inline constexpr Event<> eqdata_update{"eqdata_update"};               // equipment, worn or in the bag
inline constexpr Event<> bagitemlenchange{"bagitemlenchange"};         // the bag has more cells
inline constexpr Event<std::string> updateproconts{"updateproconts"};  // how many of that item
inline constexpr Event<ItemAt, int> item_arrived{"item_arrived"};      // new in the bag, and why

inline constexpr Event<> r_bagListdata{"r_bagListdata"};
inline constexpr Event<int> add_bagitem{"add_bagitem"}, delete_bagitem{"delete_bagitem"};
inline constexpr Event<> r_bodyListdata{"r_bodyListdata"};
inline constexpr Event<int> add_bodyitem{"add_bodyitem"}, delete_bodyitem{"delete_bodyitem"};
inline constexpr Event<> r_zhenbaoshuju{"r_zhenbaoshuju"};  // treasures and gems
inline constexpr Event<> r_hunshishuzu{"r_hunshishuzu"};    // soul stones worn
inline constexpr Event<> r_hunshishuju{"r_hunshishuju"};    // and carried
inline constexpr Event<> upDateTejie{"upDateTejie"};        // special rings
inline constexpr Event<> r_LinShiBag{"r_LinShiBag"};
inline constexpr Event<int> Add_LinShiBagitem{"Add_LinShiBagitem"},
    Delete_LinShiBagitem{"Delete_LinShiBagitem"};
inline constexpr Event<> setWareHouse{"setWareHouse"};
inline constexpr Event<int> addwarehouse{"addwarehouse"}, SubWareHouseItem{"SubWareHouseItem"};
inline constexpr Event<> baozanglistData{"baozanglistData"};  // the treasure store
inline constexpr Event<int> baozangupdate{"baozangupdate"};
inline constexpr Event<int> add_trading_item{"add_trading_item"}, delete_trading_item{"delete_trading_item"};
inline constexpr Event<int> other_add_trading_item{"other_add_trading_item"},
    other_delete_trading_item{"other_delete_trading_item"};
inline constexpr Event<> setCangkulist{"setCangkulist"};  // the guild's warehouse
inline constexpr Event<int> addchangku{"addchangku"}, delchangku{"delchangku"};
}  // namespace EventControl

// The items of the own character: where they lie, how many there are, and who may use them. Only what the
// server tells changes them, see ItemDataControl.cpp. Nobody keeps a record for longer than a handler runs,
// see ItemAt.
namespace ItemDataManager {

using Items = std::vector<Ref<PropsVO>>;  // by place; null: it is empty

const Items& items(int where);  // SequenceUtil::Where, all but the body
inline const Items& itemarr() { return items(SequenceUtil::sBag); }
std::vector<Ref<EquipVO>>& EQarr();  // what is worn, by part - 1: that of the own record
PropsVO* getVobyseq(int seq);        // null when nothing lies there
EquipVO* getDataByPart(int part);    // what is worn there

// The bag has more cells than are open. What lies behind those is a lock.
constexpr int bagMaxLen = 500;
constexpr const char* Lock = "8";
int baglen();
bool isTold();  // what lies in the bag; until then it only looks empty
void upDatebagLen(int open);
int userItemNum();                       // cells with an item
bool IsBagfall(int more = 0);            // full, or would be with that many more
bool isBagfallAndMessage(int more = 0);  // and the player reads it
int64_t getOpenNeedMoney(int more);      // what it takes to have that many more opened

// Searches; null when there is none. The bag is searched from its first cell on.
PropsVO* getVoByCid(const TableKey& cid);
PropsVO* getBagItemVoByCid(const TableKey& cid);  // first in the temporary bag
EquipVO* getBodyEquipByCid(const TableKey& cid);
std::vector<EquipVO*> bagEquip();

// How many the bag holds.
int count(const std::function<bool(const PropsVO&)>& fits);
int getItemCntByItemCid(const TableKey& cid);
int getItemHeItemCid(const TableKey& cid, int reglvl);     // of equipment only what is enhanced no further
int getItemEQLvl(int fromLevel, int toLevel, int reglvl);  // equipment, without `toLevel` itself
int getItemBaoshiNum(const TableKey& cid);                 // gems as good as that one
bool zhenbaoEQ();                                          // a treasure is worn

// Skill books: what they teach; 0 when it is none.
int getSkill_JN(const TableKey& cid);

// May the own character use it, or wear it? `tell`: the player reads why not.
bool canUserEq(const PropsVO& item, bool tell = false);
bool isChuanDai(const PropsVO& item);
int power(const StrengthVO& equipment);
EquipVO* replaced(const EquipVO& equipment);  // the worn one that it takes the place of, the weaker of a pair
bool isEquipZhanli(const EquipVO& equipment);    // it is better than that, or there is room
std::vector<EquipVO*> getEquipByPart(int part);  // the best in the bag, the two best for a pair
inline bool isPair(int part) { return part == 4 || part == 6; }  // the next part is the other one
inline bool isTreasure(int part) { return part >= 19 && part <= 23; }

// The server sorts what lies there, or may have while the line was broken. Until it has told the new places,
// however long that takes, nothing is done with what seems to lie in one: ItemAt sees to that, and whoever
// names places himself asks first.
bool sorts(int where);                      // false: it does so already
void sorted(int where);                     // or nobody will tell
bool isSorted(int where);                   // it does so no longer
bool isSettled(int where);                  // the same, and else the player reads that he has to wait
void whenSorted(int where, Handler<> act);  // now, or as soon as it is

// Changes, as the server tells them.
void setList(int where, Items all, int cells);
void put(const Ref<PropsVO>& item,
         int reason);  // in the place that it names; nothing left of it empties that
void take(int seq, int count);
void refresh(int seq);  // something about that item has changed
void changed();         // after each message: tells of its changes, together with the frame's others

}  // namespace ItemDataManager
