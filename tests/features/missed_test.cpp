#include "game/MessageAlert.h"
#include "item/Owner.h"
#include "item/Progress.h"
#include "layout/fuli_ziyuanUI.h"
#include "support/Screen.h"

// Somebody who did three of five bounties, some days ago.
struct Latecomer : Screen, Owner {};

TEST_F(Latecomer, buysBackWhatHeLetGoByOnceForAll) {
  role().set("board", Value::object({{"day", 20200101}, {"done", 3}}));
  role().set("money", Value::object({{"gift", 4000}}));
  own({{10001, 102101001}});
  UserData::getInstance().data->gift = 4000;
  ASSERT_TRUE(until([] { return !Progress::missed.empty(); }));
  UIopenManager::Open({.type = "fuli", .index = 1, .action = MenuParams::OPEN});
  Loop::step();
  auto& page = dynamic_cast<fuli_ziyuanUI&>(*View::shown(fuli_ziyuanUI::path, *App::dialog));
  auto row = [&] { return dynamic_cast<fuli_ziyuanLite_itemUI*>(page.lite_item->getCell(0)); };
  tap(*row()->but_ty);
  ASSERT_TRUE(MessageAlert::Instance().isPopup());
  tap(*MessageAlert::Instance().but_1);
  EXPECT_TRUE(until([] { return Progress::missed[0].times == 0; }));
  EXPECT_TRUE(row()->but_ty->disabled());
  EXPECT_EQ(role()["money"]["gift"].i(), 0);
  EXPECT_EQ(role()["missed"].i(), 0);
  EXPECT_GT(role()["exp"].i() + role()["lvl"].i(), 30);
}
