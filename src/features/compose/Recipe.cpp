#include "features/compose/Recipe.h"

#include <algorithm>

#include "data/table/Tables.h"
#include "item/Forged.h"
#include "item/ItemDataManager.h"

Recipe::Recipe(int item, const Value& row, std::vector<int> request)
    : item(item), request(std::move(request)) {
  constexpr int crystal = 250300077, fifties = 1000;  // as `index` has it; else the sixties
  auto add = [&](int cid, int count) {
    Thing thing{.cid = cid, .count = count, .name = Definitions::getItem(cid).name};
    if (cid <= 0) thing.from = row["index"].i() == fifties ? 50 : 60, thing.name = row["src"].s();
    things.push_back(thing);
  };
  const Value &cids = row["item_id"], &counts = row["amount"];
  if (!cids.isList()) add(cids.i(), counts.i());
  for (size_t i = 0; cids.isList() && i < cids.size(); ++i) add(cids[i].i(), counts[i].i());
  if (int count = row["crystals"].i()) add(crystal, count);
}

bool Recipe::ready() const {
  return !things.empty() && std::ranges::all_of(things, [](auto& it) { return it.have() >= it.count; });
}

int Recipe::Thing::have() const {
  return cid > 0 ? ItemDataManager::getItemHeItemCid(cid, 0)
                 : ItemDataManager::getItemEQLvl(from, from + 10, 0);
}

std::vector<const EquipVO*> Recipe::Thing::worked() const {
  std::vector<const EquipVO*> all;
  for (const EquipVO* it : ItemDataManager::bagEquip())
    if (!it->reglvl() &&
        (cid > 0 ? it->cid == std::to_string(cid) : it->uselvl >= from && it->uselvl < from + 10))
      all.push_back(it);
  std::ranges::stable_partition(all, [](auto* it) { return !Forged::isWorked(*it); });
  all.resize(std::min(all.size(), size_t(count)));
  std::erase_if(all, [](auto* it) { return !Forged::isWorked(*it); });
  return all;
}
