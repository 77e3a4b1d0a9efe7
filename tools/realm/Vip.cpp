// The gifts of the levels that recharging brings: one for each, and one a day.
#include "Realm.h"
#include "Refusal.h"
#include "data/table/Tables.h"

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
    const Value &row = Definitions::getVIP("vip_item")[level], &gift = today ? row["day"] : row;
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
});
