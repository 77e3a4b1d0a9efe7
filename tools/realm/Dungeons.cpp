// Places that are back for an hour. The client's tables say what waits there ("script") and what it gives
// ("duplicate").
#include "Dungeons.h"

#include <algorithm>

#include "Ground.h"
#include "Refusal.h"
#include "base/Text.h"
#include "data/table/AnKind.h"
#include "data/table/Tables.h"
#include "data/time/DateUtil.h"

namespace {

constexpr int guildLair = 23600, guildGate = 23700;  // their trackers are told more

// What a character has done today: how often each, and whose reward it may still take.
Value today(Character& me) {
  int day = DateUtil::getSevertTime();
  if (me.data["dungeons"]["day"].i() != day)
    me.data.set("dungeons", Value::object({{"day", day}, {"done", Value::object()}, {"waits", 0}}));
  return me.data["dungeons"];
}

// Money is no thing, and experience comes to those of high levels in larger amounts.
void award(Character& me, int item, int count) {
  constexpr int boundGold = 4, experience = 5, from = 70, most = 3;
  if (item == boundGold) return me.earn("gift", count);
  if (item != experience) return me.give(item, count, Character::got);
  me.learn(int(count * std::clamp(1 + (me.data["lvl"].i() - from) * 0.04, 1.0, double(most))));
}

}  // namespace

int enterDungeon(Realm& realm, Crowd& crowd, Guest& guest, int id) {
  constexpr int looksAround = 40;
  Character me(realm, guest);
  const Value &row = Definitions::getDuplicate(id), &plan = Definitions::getJson("script")[id]["scene"][0];
  if (row.none() || plan.none() || me.data.has("room")) return Refusal::noSuchScene;
  if (me.data["lvl"].i() < row["level"].i()) return Refusal::lowLevel;
  if (today(me)["done"][id].i() >= row["times"].i()) return Refusal::noMoreToday;
  int monsters = 0, chiefs = 0;
  for (const Value& wave : plan["waves"])
    for (const Value& pack : wave)
      (AnKind::isBoss(pack["beast"].s()) ? chiefs : monsters) += std::max(pack["count"].i(), 1);
  crowd.open({&guest},
             Value::object({{"scene", id + 1},
                            {"x", plan["x"]},
                            {"y", plan["y"]},
                            {"seconds", plan["limit"]["use_time"]},
                            {"waves", plan["waves"]},
                            {"won", Value::object({{"cleared", id}})},
                            {"lost", Value::object({{"push", Value::list({Value::list({801021})})}})},
                            {"stays", looksAround}}));
  SimpleCmd told(801014);
  told.write(monsters).write(chiefs);
  if (id == guildLair) told.write(plan["limit"]["use_time"].i()).write(0);
  guest.send(told);
  if (id != guildGate) return 0;
  const Value& guarded = Definitions::getLEAGUETAFABG()["pitman"]["pitman_id"][0];
  guest.push(801019, 1, int(plan["waves"].size()));
  guest.push(801020, 1);
  guest.push(801023, Definitions::getRobot(guarded).maxhp);
  return 0;
}

const Rules dungeonRules([](Realm& realm, const Ref<Crowd>& crowd) {
  auto write = [](SimpleCmd& to, const Value& today, int id) {
    to.write(id).write(today["done"][id].i()).write(int(today["waits"].i() == id));
  };
  realm.on(102106, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    Value now = today(me), all = Definitions::getDuplicate();
    SimpleCmd answer = Guest::answerTo(m).write(int(all.size()));
    for (auto [id, row] : all.items()) write(answer, now, int(toNumber(id))), answer.write(0);
    guest.send(answer);
  });
  realm.on(102105, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    SimpleCmd answer = Guest::answerTo(m);
    write(answer, today(me), m.readInt());
    guest.send(answer.write(0).write(0));
  });
  realm.on(102101, [=, &realm](Guest& guest, SimpleMsg& m) {
    guest.answer(m, enterDungeon(realm, *crowd, guest, m.readInt()));
  });
  realm.deed("cleared", [&realm](Guest& guest, const Value& how) {
    Character me(realm, guest);
    Value now = today(me), done = now["done"];
    done.set(how.s(), done[how.i()].i() + 1);
    now.set("waits", how);
    realm.changed();
    guest.push(801011, how.i());
    realm.did(guest, "dungeon", how.i());
    constexpr int chief = 632, guard = 633;
    int waves = int(Definitions::getJson("script")[how.i()]["scene"][0]["waves"].size());
    if (how.i() == guildLair) realm.notice(me.data["id"].l(), chief, waves);
    if (how.i() == guildGate) realm.notice(me.data["id"].l(), guard, waves);
  });
  realm.on(102119, [&realm](Guest& guest, SimpleMsg& m) {
    int id = m.readInt(), times = m.readInt() ? 2 : 1;
    Character me(realm, guest);
    Value now = today(me);
    const Value& row = Definitions::getDuplicate(id);
    if (!id || now["waits"].i() != id) return guest.refuse(m, Refusal::notDone);
    if (size_t(me.freeCells()) < row["award_item"].size()) return guest.refuse(m, Refusal::full);
    if (times > 1 && !me.pay("yb", row["clear_gold"].i())) return guest.refuse(m, Refusal::noIngots);
    now.set("waits", 0);
    guest.reply(m);
    for (size_t i = 0; i < row["award_item"].size(); ++i)
      award(me, row["award_item"][i].i(), row["award_num"][i].i() * times);
  });
  realm.on(100134, [=, &realm](Guest& guest, SimpleMsg& m) {
    constexpr int city = 10300, darkHall = 109;
    guest.reply(m);
    Value me = Character(realm, guest).data;
    if (me.has("back")) return crowd->goBack(guest);
    if (me["scene"].i() / 100 == darkHall) crowd->send(guest, city, Ground::entry(darkHall * 100, city));
  });
  realm.on(102104, [crowd](Guest& guest, SimpleMsg& m) {
    guest.reply(m);
    crowd->goBack(guest);
  });
});
