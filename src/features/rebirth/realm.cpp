// Rebirths, and the cultivation that they take.
#include "realm/Realm.h"
#include "data/table/Tables.h"
#include "realm/Crowd.h"
#include "realm/Refusal.h"

namespace {

constexpr int cultivation = 30;  // as 800309 counts it; conversions of the day go by the same number

void tell(Guest& guest, const Character& me, int change = 0) {
  guest.push(800309, me.id(), int(cultivation), change, 0, me.data["cultivation"].i(), me.data["rebirth"].i(),
             me.usedToday(cultivation));
}

void gain(Guest& guest, Character& me, int change) {
  me.data.set("cultivation", me.data["cultivation"].i() + change);
  tell(guest, me, change);
}

}  // namespace

const Rules rebirthRules([](Realm& realm, const Ref<Crowd>& crowd) {
  realm.effect("cultivation", [&realm](Guest& guest, const Value& value, int count) {
    Character me(realm, guest);
    gain(guest, me, value.i() * count);
    return 0;
  });

  realm.on(100108, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    const Value& steps = Definitions::getTransData("data_base");
    int before = me.data["rebirth"].i(), needs = steps[before]["cultivation"].i();
    if (before + 1 >= int(steps.size()) || me.data["cultivation"].i() < needs)
      return guest.refuse(m, Refusal::notDone);
    if (me.data["lvl"].i() < steps[before]["level"].i()) return guest.refuse(m, Refusal::lowLevel);
    me.data.set("rebirth", before + 1);
    guest.reply(m);
    gain(guest, me, -needs);
    me.tellAttributes();
    realm.changed();
    realm.did(guest, "rebirth");
  });

  // Experience for cultivation. Where it does not suffice, a level goes with it.
  realm.on(100109, [&realm](Guest& guest, SimpleMsg& m) {
    constexpr int aDay = 3;
    Character me(realm, guest);
    int level = me.data["lvl"].i(), left = me.data["exp"].i();
    const Value& row = Definitions::getTransData("data_down")[level];
    if (row.none()) return guest.refuse(m, Refusal::lowLevel);
    if (me.usedToday(cultivation) >= aDay) return guest.refuse(m, Refusal::noMoreToday);
    if (!me.payGold(row["bind_copper"].i())) return guest.refuse(m, Refusal::noGold);
    left -= row["cost_exp"].i();
    if (left < 0) left = std::max(0, left + Definitions::getTitleProperty(--level)["exp"].i());
    me.use(cultivation, 1);
    guest.reply(m);
    me.setLevel(level, left);
    gain(guest, me, row["cultivation"].i());
  });

  // The record that a client gets at the entry has no place for it.
  crowd->entered.push_back([&realm](Guest& guest) {
    Character me(realm, guest);
    if (me.data["cultivation"].i() || me.data["rebirth"].i()) tell(guest, me);
  });
});
