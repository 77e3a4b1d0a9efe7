// The bounties that a character let go by on the last day on which it had some.
#include "realm/Realm.h"
#include "data/table/Tables.h"
#include "data/time/DateUtil.h"
#include "realm/Refusal.h"

static constexpr int bounties = 10010, bounty = 200000011;

const Rules missedRules([](Realm& realm, const Ref<Crowd>&) {
  realm.on(101805, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int day = DateUtil::getSevertTime(), last = me.data["board"]["day"].i();
    if (last && last != day && me.data["missedOn"].i() != last) {
      me.data.set("missedOn", last);
      me.data.set("missed", Definitions::getToken("comp_cnt").i() - me.data["board"]["done"].i());
      realm.changed();
    }
    if (me.data.has("missed"))
      guest.reply(m, 1, bounties, me.data["missed"].i(), bounty);
    else
      guest.reply(m, 0);
  });
  realm.on(101804, [&realm](Guest& guest, SimpleMsg& m) {
    constexpr int ingots = 1;
    Character me(realm, guest);
    int id = m.readInt(), purse = m.readInt(), times = me.data["missed"].i();
    const Value& price = Definitions::getBack(id);
    if (id != bounties || times <= 0 || price.none()) return guest.refuse(m, Refusal::notDone);
    if (purse == ingots && !me.pay("yb", price["gold"].i() * times))
      return guest.refuse(m, Refusal::noIngots);
    if (purse != ingots && !me.payGold(price["bind_gold"].i() * times))
      return guest.refuse(m, Refusal::noGold);
    me.data.set("missed", 0);
    guest.reply(m, id, 0);
    const Value& goods = Definitions::getTask(bounty)["award"]["goods"];
    me.award(goods["award_item"], goods["award_num"], times);
  });
});
