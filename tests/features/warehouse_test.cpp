#include "item/Owner.h"
#include "layout/npc_cangkuUI.h"
#include "support/Screen.h"

using namespace ItemDataManager;

namespace {
struct Warehouse : Screen, Owner {};
}  // namespace

TEST_F(Warehouse, aTapMovesAThingAcross) {
  own({{20001, 210200003, 5}, {20002, 102101001, 1, 3}, {30001, 210200003, 2}, {10001, 102101002}});
  UIopenManager::Open({"cangku"});
  auto& window = dynamic_cast<npc_cangkuUI&>(*UIopenManager::getDiaog("cangku"));
  EXPECT_TRUE(until([&] { return window.lab_value->text() == "1/90"; }));
  for (int index : {0, 1}) tap(*window.bag->getCell(index));
  becomes("30001:仙露x7 30002:剑x1 10001:长剑+0 ");
  tap(*window.store->getCell(1));
  becomes("20001:剑x1 30001:仙露x7 10001:长剑+0 ");
  EXPECT_EQ(static_cast<EquipVO*>(getVobyseq(20001))->reglvl(), 3);
}
