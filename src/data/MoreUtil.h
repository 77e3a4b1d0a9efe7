#pragma once
#include "data/record/EquipVO.h"

struct AnData;

// Records made and completed from the tables.
namespace MoreUtil {

// The record of an item or a skill; null when the id stands for something else.
Ref<DragVO> getVobycid(const TableKey& cid);
// The same with what another player's toString() tells; null when it cannot be true.
Ref<DragVO> getVobyStr(const TableKey& cid, std::string_view text);

// Attributes of equipment at an enhancement and an infusion level; `add`: only what enhancement adds. What
// depends on the class is that of the item's class, or of `faction`, 0 being the own character's.
std::vector<int> equipproperty(const TableKey& cid, int reglvl, int zhulvl, bool add = false,
                               int faction = 0);
std::vector<int> zhulProperty(const TableKey& cid, int zhulvl);  // what infusion adds
bool canXilian(const TableKey& cid);                             // it can be washed

// Completes a monster, an NPC or a pet. Pets keep the health that the server sent.
void robot(AnData& data, bool isMounst = true);

}  // namespace MoreUtil
