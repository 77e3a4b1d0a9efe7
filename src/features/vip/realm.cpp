// What recharging brings beside ingots: gifts of the levels, one for each and one a day, and cards that are
// held for some days.
#include <algorithm>

#include "data/table/Tables.h"
#include "data/table/VipRank.h"
#include "realm/Refusal.h"
#include "realm/States.h"

namespace {

const Value& cards() { return Definitions::getVIP("vip_month"); }
int stateOf(int card) { return cards()[card - 1]["buff_id"].i(); }
int rewardOf(int card) { return -100327 - card * 1'000'000; }  // counted like uses of an item

}  // namespace

const Rules vipRules([](Realm& realm, const Ref<Crowd>&) {
  static constexpr int daily = -103203;  // counted like uses of an item
  realm.on(103202, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int levels = int(Definitions::getVIP("vip_item").size());
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(me.data["recharged"]["all"].i()).write(me.usedToday(daily)).write(levels);
    for (int level = 1; level <= levels; ++level) answer.write(int(me.data["vipGifts"][level].b()));
    guest.send(answer);
  });
  auto give = [&realm](Guest& guest, SimpleMsg& m, bool today) {
    Character me(realm, guest);
    int level = m.readInt() + 1, own = me.data["vip"].i();
    const Value &row = Definitions::getVipRank(level), &gift = today ? row["day"] : row;
    bool taken = today ? me.usedToday(daily) > 0 : me.data["vipGifts"][level].b();
    if (row.none() || taken || (today ? level != own : level > own)) return guest.refuse(m, Refusal::notDone);
    if (!me.hasRoom(gift["award_item"], gift["award_num"])) return guest.refuse(m, Refusal::full);
    if (today) {
      me.use(daily, 1);
    } else {
      if (!me.data.has("vipGifts")) me.data.set("vipGifts", Value::object());
      Value(me.data["vipGifts"]).set(std::to_string(level), true);
    }
    me.award(gift["award_item"], gift["award_num"]);
    realm.changed();
    guest.reply(m);
  };
  realm.on(103201, [give](Guest& guest, SimpleMsg& m) { give(guest, m, false); });
  realm.on(103203, [give](Guest& guest, SimpleMsg& m) { give(guest, m, true); });

  // Cards
  auto held = [&realm](const Character& me, int card) {
    return States::until(me.data, stateOf(card)) > realm.wall() / 1000;
  };
  realm.on(100327, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int card = m.readInt();
    if (!card) {
      constexpr int over = -1;
      std::vector<std::pair<int, int>> all;
      for (int one = 1; one <= int(cards().size()); ++one)
        if (States::until(me.data, stateOf(one)))
          all.push_back({one, held(me, one) ? me.usedToday(rewardOf(one)) : over});
      SimpleCmd answer = Guest::answerTo(m).write(int(all.size()));
      for (auto [one, state] : all) answer.write(one).write(state);
      return guest.send(answer);
    }
    const Value& amounts = cards()[card - 1]["award_num"];
    if (amounts.none() || !held(me, card) || me.usedToday(rewardOf(card)))
      return guest.refuse(m, Refusal::notDone);
    me.use(rewardOf(card), 1);
    guest.reply(m);
    me.earn("bdyuanbao", amounts[0].i());
    me.learn(amounts[1].i());
  });
  realm.on(100326, [&realm](Guest& guest, SimpleMsg& m) {
    constexpr int day = 86'400;
    Character me(realm, guest);
    int wanted = m.readInt(), price = 0;
    if (wanted < 0 || wanted > int(cards().size())) return guest.refuse(m, Refusal::gone);
    for (const Value& card : cards()) price += card["first_gold"].i();
    price = wanted ? cards()[wanted - 1]["first_gold"].i() : int(price * cards()[0]["all_rate"].d());
    if (!me.pay("yb", price)) return guest.refuse(m, Refusal::noIngots);
    for (int card = 1; card <= int(cards().size()); ++card)
      if (!wanted || card == wanted)
        States::lend(realm, guest, stateOf(card), day * cards()[card - 1]["days"].i());
    guest.reply(m);
  });
  realm.effect("vip_t", [&realm](Guest& guest, const Value& value, int count) {  // [rank, seconds]
    States::lend(realm, guest, States::vipOnTrial, value[1].i() * count, value[0].i());
    return 0;
  });
});
