// What grows beside the equipment, by taps on the realm's own rules.
#include "item/Growth.h"
#include "item/Forged.h"
#include "item/Goals.h"
#include "item/Owner.h"
#include "item/Progress.h"
#include "layout/hudunUI.h"
#include "layout/jueseUI.h"
#include "layout/shenluUI.h"
#include "support/Screen.h"

using namespace ItemDataManager;

namespace {

struct Grows : Screen, Owner {
  Grows() {
    ConnectionManager::gate().listen(800004, on([](SimpleMsg& m) { seen(m); }));
  }
  // Whoever stands in a scene hears there what grows on him.
  static void seen(SimpleMsg& m) {
    constexpr int lamps = 21;
    m.readInt64();
    for (int lamp = 0, type = m.readInt(); type == lamps && m.hasNext(); ++lamp)
      if (int item = m.readInt()) Forged::addEquByCid(item, lamp);
  }
  template <class Window>
  Window& open(const char* name, int tab = 0) {
    UIopenManager::Open({.type = name, .index = tab, .action = MenuParams::OPEN});
    pass(100);
    return dynamic_cast<Window&>(*UIopenManager::getDiaog(name));
  }
  void become(int level) {
    role().set("lvl", level);
    UserData::getInstance().data->lvl = level;
  }
};

}  // namespace

TEST_F(Grows, aLampIsLitAndRaisedToTenStars) {
  constexpr int oil = 210200092, life = 15, carried = 90, given = 2, price = 15 * 55;
  own({{20001, oil, carried}});
  auto& furnace = open<shenluUI>("shenlu");
  tap(*furnace.rise);
  ASSERT_TRUE(until([] { return Goals::taken(Goals::lamps[0].goal); }));
  tap(*furnace.rise);  // the oil goes in first
  ASSERT_TRUE(until([] { return Growth::lamp(0).ready(); }));
  auto stars = [] { return getDataByPart(life) ? getDataByPart(life)->equip_lvl : 0; };
  for (int star = 1; star <= 10; ++star) {
    tap(*furnace.rise);
    tap(*furnace.rise);  // he is impatient
    ASSERT_TRUE(until([&] { return stars() == star; }));
    pass(100);
  }
  EXPECT_EQ(stars(), 10);
  constexpr int poured = (carried + given) * 10;
  EXPECT_EQ(Progress::furnace[0], poured - price);
  EXPECT_EQ(role()["oil"][0].i(), poured - price);
}

TEST_F(Grows, oneTapRaisesTheShieldAsFarAsTheExperienceGoes) {
  role().set("inner", Value::object({{"lvl", 1}, {"exp", 460}, {"lost", 0}}));
  own({});
  const PlayerData& own = *UserData::getInstance().data;
  ASSERT_TRUE(until([&] { return own.NeiGongExp == 460; }));
  auto& page = dynamic_cast<hudunUI&>(*open<jueseUI>("juese", 2).page->children().front());
  tap(*page.rise);
  EXPECT_TRUE(until([&] { return own.NeiGongLvl == 4; }));
  pass(2000);
  EXPECT_EQ(own.NeiGongLvl, 4);
  EXPECT_EQ(own.NeiGongExp, 10);
  EXPECT_EQ(own.maxNeiGongMP, 240);
}
