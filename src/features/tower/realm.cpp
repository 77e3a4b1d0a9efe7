// The tower above the clouds: floor after floor, each alone against what lives there. The client's table
// "tongguan" says who that is, for how long, and what it gives.
#include <algorithm>

#include "data/table/Tables.h"
#include "data/time/DateUtil.h"
#include "realm/Activities.h"
#include "realm/Crowd.h"
#include "realm/Realm.h"
#include "realm/Refusal.h"
#include "realm/Titles.h"

namespace {

constexpr int scene = 19900;

const Value& floorOf(int number) { return Definitions::getTongGuan("info")[number]; }

// It stays open behind whoever has cleared a floor, so that he can look around and go on.
Value planOf(int number) {
  constexpr int stays = 60;
  const Value& row = floorOf(number);
  Value packs = Value::list();
  for (size_t i = 0; i < row["monster_id"].size(); ++i)
    if (int count = row["monster_num"][i].i())
      packs.push(Value::object({{"beast", row["monster_id"][i]},
                                {"count", count},
                                {"x", 17},
                                {"y", count > 1 ? 14 : 12},
                                {"range", count > 1 ? 4 : 0}}));
  return Value::object({{"scene", scene},
                        {"x", 17},
                        {"y", 19},
                        {"seconds", row["time"]},
                        {"waves", Value::list({packs})},
                        {"won", Value::object({{"climbed", number}})},
                        {"lost", Value::object({{"push", Value::list({Value::list({801704})})}})},
                        {"stays", stays}});
}

void begins(Realm& realm, Character& me, int floor) {
  me.data.set("climbs", Value::object({{"floor", floor}, {"since", realm.wall() / 1000}}));
  realm.changed();
}

}  // namespace

const Rules towerRules([](Realm& realm, const Ref<Crowd>& crowd) {
  realm.on(103108, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    constexpr int none = -1, ofAFloor = 3;
    int best = me.data["tower"].i(), today = DateUtil::getSevertTime();
    bool there = me.data["scene"].i() == scene;
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(there ? me.data["climbs"]["floor"].i() : none).write(best);
    answer.write(me.data["climbs"]["since"].i()).write(int(me.data["swept"].i() == today));
    answer.write(there ? crowd->rooms.left(guest) : 0);
    for (int left = ofAFloor * best; left > 0; --left) answer.write(0);  // how it went there
    const Value& talents = me.data["talents"];
    answer.write(int(talents.size()));
    for (const Value& talent : talents) answer.write(talent.i());
    guest.send(answer);
  });
  realm.on(103109, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int floor = m.readInt();
    if (floor != me.data["tower"].i() + 1 || floorOf(floor).none() || me.data.has("room"))
      return guest.refuse(m, Refusal::notDone);
    if (me.data["lvl"].i() < Definitions::getScene(scene).lvl) return guest.refuse(m, Refusal::lowLevel);
    begins(realm, me, floor);
    guest.reply(m);
    crowd->rooms.open({&guest}, planOf(floor));
  });
  realm.on(103112, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int floor = me.data["climbs"]["floor"].i();
    if (me.data["scene"].i() != scene || floor > me.data["tower"].i() || floorOf(floor + 1).none() ||
        !crowd->rooms.goOn(guest, planOf(floor + 1)))
      return guest.refuse(m, Refusal::notDone);
    begins(realm, me, floor + 1);
    guest.reply(m);
  });
  realm.on(103110, [=, &realm](Guest& guest, SimpleMsg& m) {
    guest.reply(m);
    if (Character(realm, guest).data["scene"].i() == scene) crowd->rooms.goBack(guest);
  });
  realm.deed("climbed", [&realm](Guest& guest, const Value& number) {
    Character me(realm, guest);
    int floor = number.i();
    if (floor > me.data["tower"].i()) {
      const Value &row = floorOf(floor), &days = row["double_award"];
      int day = realm.age(guest) + 1;
      bool twice = days.size() > 1 && day >= days[0].i() && day <= days[1].i();
      me.data.set("tower", floor);
      me.award(row["first_award"]["award_item"], row["first_award"]["award_num"], twice ? 2 : 1);
      giveTitle(realm, me.data["id"].l(), row["title"].i());
      realm.did(guest, "tower");
    }
    realm.changed();
    guest.push(801703);
  });

  realm.on(103111, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int best = me.data["tower"].i(), today = DateUtil::getSevertTime();
    if (m.readInt() != best) return guest.refuse(m, Refusal::notDone);
    if (!best || me.data["swept"].i() == today) return guest.refuse(m, Refusal::spentToday);
    std::map<int, int> sums;
    for (int floor = 1; floor <= best; ++floor)
      for (size_t i = 0; i < floorOf(floor)["award_item"].size(); ++i)
        sums[floorOf(floor)["award_item"][i].i()] += floorOf(floor)["award_num"][i].i();
    Value items = Value::list(), counts = Value::list();
    for (auto [item, count] : sums)
      if (count) items.push(item), counts.push(count);
    if (!me.hasRoom(items, counts)) return guest.refuse(m, Refusal::full);
    const Value& next = floorOf(floorOf(best + 1).none() ? best : best + 1);
    if (!me.pay("yb", next["saodang"].i())) return guest.refuse(m, Refusal::noIngots);
    me.data.set("swept", today);
    me.award(items, counts);
    realm.changed();
    guest.reply(m);
  });

  activity({.id = 20001,
            .counts = "awardnum",
            .limits = "awardTongGuanLimits",
            .reached = [](Character& me, const Value& settings, int row) {
              return me.data["tower"].i() >= settings["Conditions"][row].i();
            }});
});
