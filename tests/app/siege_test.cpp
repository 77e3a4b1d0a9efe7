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
  // Strong enough to break it alone.
  void arrive(int guild) {
    constexpr int sword = 102101104, strong = 300'000;
    Value lines = Value::list();
    for (int part : {1, 3, 4, 5, 6, 7, 8}) lines.push(Value::list({part, strong}));  // health, each attack
    realm->newcomer.set("guild", guild);
    realm->newcomer.set("guildName", "g" + std::to_string(guild));
    realm->newcomer.set(
        "items",
        Value::list({Value::object({{"seq", 10001}, {"cid", sword}, {"count", 1}, {"recast", lines}})}));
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
  auto guild = [](int id) {
    return Value::object({{"id", id}, {"name", "g" + std::to_string(id)}, {"people", Value::list()}});
  };
  realm->state.set("guilds", Value::list({guild(1), guild(2)}));
  realm->state.set("city", Value::object({{"guild", 0}, {"applied", 0}}));
  realm->setClock(202612242101);
  arrive(1);
  enter("yunhai");
  fight();
  ASSERT_TRUE(patiently([] { return Siege::now().gonghuiID == wide(1); })) << texts();

  arrive(2);
  Visitor guest(realm->url(), "Besieger2.DISABLED_guest");
  EXPECT_TRUE(patiently([] { return Siege::now().gonghuiID == wide(2); })) << texts();
  EXPECT_EQ(Siege::owner().guild, "g2");
}
