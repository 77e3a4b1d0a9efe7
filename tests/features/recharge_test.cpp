#include "data/MoneyUtil.h"
#include "item/Owner.h"
#include "layout/chongzhiUI.h"
#include "layout/chongzhitishiUI.h"
#include "net/MobileConfig.h"
#include "support/Screen.h"

// Somebody who wants something dear.
struct Payer : Screen, Owner {
  Payer() {
    MobileConfig::set("server", realm->url());
    own({{10001, 102101001}});
  }
  ~Payer() override { MobileConfig::reload(); }
  template <class Window>
  static Window& window(const char* name) {
    return dynamic_cast<Window&>(*UIopenManager::getDiaog(name));
  }
};

TEST_F(Payer, isLedToMoreIngotsWhenSomeAreMissing) {
  UIopenManager::Open({"kuaisu"});
  int64_t had = MoneyUtil::haveMoenyNum(MoneyUtil::Yuanbao);
  EXPECT_FALSE(MoneyUtil::haveNeedb(had + 150));
  ASSERT_TRUE(UIopenManager::isOpen("ChongZhiTiShi"));
  auto& hint = window<chongzhitishiUI>("ChongZhiTiShi");
  EXPECT_NE(hint.lab_txt->text().find(" 150 "), std::string::npos);
  EXPECT_FALSE(hint.but_huodong->visible());  // there is no first gift yet
  EXPECT_TRUE(UIopenManager::isOpen("kuaisu"));
  tap(*hint.but_chongzhi);
  EXPECT_FALSE(UIopenManager::isOpen("ChongZhiTiShi"));
  auto& shop = window<chongzhiUI>("buymoney");
  ASSERT_TRUE(until([&] { return shop.list_xz->length() == 8; }));
  expectWarning("800004,没有被处理", true);  // he has risen to a VIP level, and there is no scene to hear it
  tap(*dynamic_cast<chongzhiList_xzUI&>(*shop.list_xz->getCell(1)).btn_an);
  EXPECT_TRUE(until([&] { return MoneyUtil::haveMoenyNum(MoneyUtil::Yuanbao) == had + 30'000; }));
}
