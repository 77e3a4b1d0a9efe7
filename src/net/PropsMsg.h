#pragma once
#include "data/record/EquipVO.h"
#include "net/SimpleMsg.h"

// The records of items that many messages carry.
namespace PropsMsg {

// The next one, completed from the tables; null when the id is no item's, and then nothing more can be read.
Ref<PropsVO> readALLprops(SimpleMsg& m);

// What another player wears, by its part less one; with the number of pieces before it.
std::vector<Ref<EquipVO>> readWorn(SimpleMsg& m);

// For messages that tell number and id by themselves: what is special about this copy.
void readProps(SimpleMsg& m, PropsVO& item);

}  // namespace PropsMsg
