#pragma once
#include <vector>

#include "data/table/TableKey.h"

// Lists that several features take from the tables, in a fixed order.
namespace SceneLists {

std::vector<int> diaoxiang(const TableKey& scene);  // its statues, that of the flag first
std::vector<int> isArrId();                         // the quests of the bosses that come back,
std::vector<int> isMapId();                         // and their scenes, in the same order
std::vector<int> isYueKaBuffId();                   // the states that monthly cards bring

}  // namespace SceneLists
