#include "game/Feature.h"
#include "game/UserData.h"
#include "item/Owner.h"
#include "item/UseItem.h"
#include "layout/xiaoxi_renxuanUI.h"
#include "support/Screen.h"

struct Unwrapper : Screen, Owner {};

// The first thing that is proposed is one that he can use.
TEST_F(Unwrapper, isOfferedWhatIsForHisClass) {
  constexpr int box = 210400003, staff = 102101202;
  own({{20001, box}});
  UserData::getInstance().data->faction = 2;
  role().set("faction", 2);
  UseItem::userItem(*ItemDataManager::getVobyseq(20001));
  auto& gift = dynamic_cast<xiaoxi_renxuanUI&>(*UIopenManager::getDiaog("SelectGiftAward"));
  tap(*gift.but_cz);
  EXPECT_TRUE(until([] { return ItemDataManager::getItemCntByItemCid(staff) == 1; }));
}

// What is used up elsewhere leads there.
TEST_F(Unwrapper, findsTheWindowThatAThingIsFor) {
  own({{20001, 210200019, 9},
       {20002, 210200113},
       {20003, 210200122},
       {20004, 250300060},
       {20005, 250300078}});
  UserData::getInstance().data->lvl = 80;
  for (int seq = 20001; const char* window : {"juese", "baozang", "tejie", "jineng", "zb_zhuzao"}) {
    UseItem::userItem(*ItemDataManager::getVobyseq(seq++));
    EXPECT_TRUE(UIopenManager::isOpen(window)) << window;
    pass(500);
    UIopenManager::closeAll();
  }
}
