// The siege of the royal city: two players of two guilds, each with a whole client, take its seal from each
// other.
#include "game/Siege.h"
#include "Company.h"
#include "game/UserData.h"
#include "world/hook/HookDataControl.h"

namespace {

constexpr int field = 42002, seal = 906000001;

struct Besieger : Company {
  using Company::Company;
  void fight() {
    ASSERT_TRUE(patiently([] { return HookDataControl::current != nullptr; }));
    HookDataControl::current->startHook(seal);
  }
  void belong(int guild) {
    realm->newcomer.set("guild", guild);
    realm->newcomer.set("guildName", "g" + std::to_string(guild));
  }
};

}  // namespace

TEST(Besieger2, DISABLED_guest) {
  struct Other : Besieger {
    using Besieger::Besieger;
    void TestBody() override {
      enter("xiaoman");
      fight();
      patiently([] { return false; });
    }
  } other(Visitor::server());
  other.TestBody();
}

TEST_F(Besieger, twoGuildsTakeTheSealFromEachOther) {
  born(66, field, 27, 27);
  realm->newcomer.set("life", 10'000'000);  // each could do it alone
  realm->newcomer.set("blow", Value::list({300'000, 300'000}));
  auto guild = [](int id) {
    return Value::object({{"id", id}, {"name", "g" + std::to_string(id)}, {"people", Value::list()}});
  };
  realm->state.set("guilds", Value::list({guild(1), guild(2)}));
  realm->state.set("city", Value::object({{"guild", 0}, {"applied", 0}}));
  realm->setClock(202612242101);
  belong(1);
  enter("yunhai");
  fight();
  ASSERT_TRUE(patiently([] { return Siege::now().gonghuiID == wide(1); })) << texts();

  belong(2);
  Visitor guest(realm->url(), "Besieger2.DISABLED_guest");
  EXPECT_TRUE(patiently([] { return Siege::now().gonghuiID == wide(2); })) << texts();
  EXPECT_EQ(Siege::owner().guild, "g2");
}

// The guards kill who comes alone. He is back at the gate, and not in another town.
TEST_F(Besieger, getsUpWhereTheSiegeIs) {
  born(56, field, 27, 27);
  realm->newcomer.set("life", 100);
  realm->state.set("city", Value::object({{"guild", 0}, {"applied", 0}}));
  realm->setClock(202612242101);
  belong(1);
  enter("yunhai");
  ASSERT_TRUE(patiently([] { return own().hp <= 0; })) << texts();
  tap("but_1");
  EXPECT_TRUE(patiently([] { return own().hp > 0; })) << texts();
  EXPECT_TRUE(in(field));
}
