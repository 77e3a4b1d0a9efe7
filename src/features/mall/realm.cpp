// The merchant of the mall whose goods change every two hours, and whenever somebody asks for others.
#include <algorithm>
#include <random>

#include "data/MoneyUtil.h"
#include "data/table/Definitions.h"
#include "data/time/DateUtil.h"
#include "realm/Realm.h"
#include "realm/Refusal.h"

namespace {
constexpr int look = -100651;  // counted by day, like uses of an item
constexpr int freeLooks = 3, shown = 12;

void draw(Character& me, int64_t hours) {
  static std::minstd_rand chance{std::random_device()()};
  std::vector<int> all;
  for (auto [id, row] : Definitions::getJson("sm_mall").items()) all.push_back(Value(id).i());
  std::ranges::shuffle(all, chance);
  Value goods = Value::list();
  for (int id : all) {
    if (int(goods.size()) == shown) break;
    constexpr int cheapest = 60, step = 10;
    goods.push(Value::list({id, 0, cheapest + step * int(chance() % 5)}));
  }
  me.data.set("mystery", Value::object({{"hours", hours}, {"goods", goods}}));
}
}  // namespace

const Rules mysteryRules([](Realm& realm, const Ref<Crowd>&) {
  auto goods = [&realm](Character& me) {
    constexpr int64_t two = 2 * 3600'000;
    int64_t hours = realm.wall() / two;
    if (me.data["mystery"]["hours"].l() != hours) draw(me, hours);
    return me.data["mystery"]["goods"];
  };
  auto countOf = [](const Value& good) { return Definitions::getJson("sm_mall")[good[0].i()]["count"].i(); };
  auto looks = [](const Character& me) { return freeLooks - me.usedToday(look); };

  realm.on(100650, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    constexpr int64_t two = 2 * 3600;
    Value all = goods(me);
    int left = looks(me);
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(left > 0 ? left : -left * 10'000)
        .write(int(two - realm.wall() / 1000 % two))
        .write(int(all.size()) * 4);
    for (const Value& good : all) answer.write(good[0].i());
    for (const Value& good : all) answer.write(good[1].i());
    for (const Value& good : all) answer.write(countOf(good));
    for (const Value& good : all) answer.write(good[2].i());
    guest.send(answer);
  });
  realm.on(100651, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    constexpr int first = 10, more = 10;
    int left = looks(me);
    if (left <= 0 && !me.pay("yb", first - left * more)) return guest.refuse(m, Refusal::noIngots);
    me.use(look, 1);
    draw(me, me.data["mystery"]["hours"].l());
    realm.changed();
    guest.reply(m);
  });
  realm.on(100652, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int id = m.readInt();
    for (Value good : goods(me)) {
      if (good[0].i() != id || good[1].i()) continue;
      const Value& row = Definitions::getJson("sm_mall")[id];
      int count = countOf(good), item = row["item_id"].i();
      if (!me.hasRoom(item, count)) return guest.refuse(m, Refusal::full);
      bool bound = row["pay_type"].i() == MoneyUtil::YuanBaoBind;
      if (!me.pay(bound ? "bdyuanbao" : "yb", row["price"].i() * count * good[2].i() / 100))
        return guest.refuse(m, Refusal::noIngots);
      good.set(1, 1);
      me.give(item, count, Character::bought);
      realm.changed();
      return guest.reply(m);
    }
    guest.refuse(m, Refusal::gone);
  });
});
