// The mine: so much a day, for so long at a time, and somebody who gives things for the ores.
#include <algorithm>

#include "base/Loop.h"
#include "data/table/Tables.h"
#include "realm/Crowd.h"
#include "realm/Ground.h"
#include "realm/Realm.h"
#include "realm/Refusal.h"

namespace {

constexpr int mine = 16003, city = 10300, digs = 101126;  // counted like uses of an item

const Value& rules() { return Definitions::getLoopAward(); }
int left(const Character& me) { return std::max(rules()["digs"].i() - me.usedToday(digs), 0); }

// When the day's digs are done one goes on with a tool, until it is worn out. Its place in the bag; 0: none.
int toolOf(const Character& me) {
  for (const Value& item : me.data["items"])
    if (SequenceUtil::GetType(item["seq"].i()) == Character::bag &&
        std::ranges::count(rules()["hzc_item"], item["cid"]))
      return item["seq"].i();
  return 0;
}
void wear(Realm& realm, Guest& guest, int seq) {
  constexpr int filled = 4;
  Character me(realm, guest);
  Value tool = me.at(seq);
  const int worn = (tool["exp"].i() + 1) % Definitions::getItem(tool["cid"]).row["item_exp"].i();
  tool.set("exp", worn);
  realm.changed();
  guest.push(800309, me.id(), int(filled), 1, 0, seq, worn);
  if (!worn) me.takeAt(seq, 1, Character::used);
}

}  // namespace

const Rules mineRules([](Realm& realm, const Ref<Crowd>& crowd) {
  crowd->wilds.digs = [&realm](Guest& guest, int scene) {
    Character me(realm, guest);
    return scene == mine && !left(me) && !toolOf(me) ? int(Refusal::spentToday) : 0;
  };
  realm.count([&realm](Guest& guest, std::string_view deed, int) {
    Character me(realm, guest);
    if (deed != "gather" || me.data["scene"].i() != mine) return;
    left(me) ? me.use(digs, 1) : wear(realm, guest, toolOf(me));
  });
  realm.on(101126, [&realm](Guest& guest, SimpleMsg& m) {
    m.readInt();
    guest.reply(m, left({realm, guest}));
  });
  realm.on(102606, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    bool on = m.readInt();
    if (on && !me.count(rules()["tick_id"].i())) return guest.refuse(m, Refusal::gone);
    me.data.set("digsOn", on);
    guest.reply(m);
  });

  // When the time is over, a ticket buys as much again, or one is shown the way out.
  constexpr int second = 1000;
  Loop::timer.doLoop(second, on(&realm, [crowd, &realm] {
                       int now = int(realm.wall() / 1000);
                       for (const Ref<Guest>& guest : realm.players()) {
                         Character me(realm, *guest);
                         if (me.data["scene"].i() != mine) {
                           if (me.data.has("digsSince")) me.data.erase("digsSince"), me.data.erase("digsOn");
                           continue;
                         }
                         if (!me.data.has("digsSince")) me.data.set("digsSince", now);
                         if (now < me.data["digsSince"].i() + rules()["last_time"].i()) continue;
                         if (!me.data["digsOn"].b() || !me.take(rules()["tick_id"].i())) {
                           crowd->send(*guest, city, Ground::entry(mine, city));
                           continue;
                         }
                         me.data.set("digsSince", now);
                         guest->send(SimpleCmd(500132).write(now));
                       }
                     }));

  realm.on(100314, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int npc = m.readInt(), wanted = m.readInt(), count = m.readInt();
    const Value& row = Definitions::getChangDui(npc);
    if (row.none()) return guest.refuse(m, Refusal::notDone);
    constexpr int exchanges = 100314;  // counted from there on
    auto used = [&](size_t i) { return me.usedToday(exchanges + int(i)); };
    if (!wanted) {
      SimpleCmd answer = Guest::answerTo(m);
      answer.write(int(row["sub_item"].size()));
      for (size_t i = 0; i < row["sub_item"].size(); ++i) answer.write(row["sub_item"][i].i()).write(used(i));
      return guest.send(answer.write(0));
    }
    for (size_t i = 0; i < row["item_list"].size(); ++i) {
      if (row["item_list"][i].i() != wanted) continue;
      int most = row["day_num"][i].i() - used(i), price = row["sub_num"][i].i();
      if (count < 1 || count > most) return guest.refuse(m, Refusal::spentToday);
      if (!me.hasRoom(wanted, count)) return guest.refuse(m, Refusal::full);
      if (!me.take(row["sub_item"][i].i(), count * price)) return guest.refuse(m, Refusal::noMaterial);
      guest.reply(m);
      me.use(exchanges + int(i), count);
      return me.give(wanted, count, Character::got);
    }
    guest.refuse(m, Refusal::notDone);
  });
});
