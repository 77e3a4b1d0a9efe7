#pragma once
#include "base/EventControl.h"
#include "data/record/AutoRouteVO.h"
#include "item/ItemAt.h"

namespace EventControl {
inline constexpr Event<ItemAt, int> s_addequip{
    "s_addequip"};                                            // it shall be worn; 1: by its prompt, see there
inline constexpr Event<ItemAt> s_deletequip{"s_deletequip"};  // it shall be taken off
inline constexpr Event<std::string> item_used{"item_used"};   // the server says so
}  // namespace EventControl

// What the player does with an item of the bag. Whatever stands against it he reads, and nothing is sent.
namespace UseItem {

// Uses it in whatever way it is used: wears it, opens its window, goes where it leads.
void userItem(const PropsVO& item, bool cd = true,  // false: though it was used a moment ago
              int most = INT32_MAX);                // of a stack
// The same without a tap, as soon as the bag is sorted and its like no longer cools.
void soon(const std::string& cid, int most = INT32_MAX);
// As many of the bag's as give so much, such as gold. False: none that may be used today.
bool fill(const TableKey& cid, int64_t missing);
void useDrug(const PropsVO& potion);  // by himself: nobody reads why he may not

struct How {
  int count = 1;
  bool toTemporaryBag = false;  // what comes out of it
  int choice = -1;              // of the things in a gift, from 0
  bool quiet = false;           // nobody has tapped, and nobody reads a refusal
};
void s_useitem(const ItemAt& item, const How& how = {});
void useAll();                     // whatever in the bag can be used at once
void sort(int where);              // SequenceUtil::Where
void s_diuqi(const ItemAt& item);  // throws it away, all of it

// Many items can be used a few times a day only.
int left(const std::string& cid);     // as often still today; -1 any number
bool isWaiting(const PropsVO& item);  // something can be done with it now that the player may have missed
void told(const PropsVO& item);       // the server's count comes with each record

}  // namespace UseItem
