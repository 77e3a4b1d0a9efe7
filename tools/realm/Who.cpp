// Who a character is to others: its name, its titles, and what they see when they look at it.
#include <algorithm>

#include "base/Clock.h"
#include "data/MoneyUtil.h"
#include "data/table/ItemConst.h"
#include "data/table/Tables.h"
#include "data/time/DateUtil.h"
#include "net/ZRnet.h"
#include "realm/Crowd.h"
#include "realm/Realm.h"
#include "realm/Refusal.h"

const Rules whoRules([](Realm& realm, const Ref<Crowd>& crowd) {
  enum { titles = 1, name = 3 };  // what the others are told of
  auto about = [](const Character& me, int kind) {
    SimpleCmd message(800004);
    message.write(me.id()).write(kind);
    return message;
  };

  auto owned = [](SimpleCmd message, const Character& me) {
    auto all = Character::titles(me.data);
    message.write(int(all.size()));
    for (auto [title, since] : all) message.write(title).write(since);
    return message;
  };
  realm.on(100203, [&realm, owned](Guest& guest, SimpleMsg& m) {
    guest.send(owned(Guest::answerTo(m), Character(realm, guest)));
  });
  realm.effect("title", [&realm, owned](Guest& guest, const Value& value, int) {
    Character me(realm, guest);
    if (!me.data["titles"].isObject()) me.data.set("titles", Value::object());
    std::string title = (value.isList() ? value[0] : value).s();
    Value(me.data["titles"]).set(title, realm.wall() / 1000);
    realm.changed();
    guest.send(owned(SimpleCmd(800405), me));
    me.tellAttributes();
    return 0;
  });
  realm.on(100204, [&realm, crowd, about](Guest& guest, SimpleMsg& m) {  // one is worn, one is taken off
    Character me(realm, guest);
    int wear = m.readInt(), off = m.readInt();
    if (wear && !Character::titles(me.data).contains(wear)) return guest.refuse(m, Refusal::gone);
    if (wear || me.data["title"].i() == off) me.data.set("title", wear);
    realm.changed();
    guest.reply(m);
    SimpleCmd change = about(me, titles);
    Character::writeTitles(change.write(me.data["rank"].i()), me.data);
    crowd->tell(me.data["id"].l(), change);
  });

  realm.on(100254, [&realm, crowd, about](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    std::string wanted = m.readStr();
    int code = wanted.empty() || wanted.size() > 48 ? -1105 : realm.trouble["refuseName"].i();
    for (const Value& other : realm.state["accounts"])
      for (const Value& role : other["roles"])
        if (role["name"].text() == wanted) code = ZRnet::nameTaken;
    if (!code && !me.take(ItemConst::Gaiming)) code = Refusal::gone;
    if (code) return guest.refuse(m, code);
    me.data.set("name", wanted);
    realm.changed();
    guest.reply(m);
    crowd->tell(me.data["id"].l(), about(me, name).write("s1." + wanted));
  });

  realm.on(100241, [&realm, crowd](Guest& guest, SimpleMsg& m) {
    int64_t id = readId(m);
    Value who = crowd->who(id);
    for (const Value& account : realm.state["accounts"])
      for (const Value& role : account["roles"])
        if (role["id"].l() == id) who = role;
    for (const Value& guild : realm.state["guilds"])  // people of whom nobody sees more than their names
      for (const Value& one : guild["people"])
        if (who.none() && one["id"].l() == id && one.has("faction")) {
          who = Character::copyOf(one);
          who.set("items", Character::firstThings(one["faction"].i(), one["gender"].i()));
        }
    if (who.none()) return guest.refuse(m, Refusal::gone);
    SimpleCmd answer = Guest::answerTo(m);
    Character::writeLook(answer, who);
    guest.send(answer);
  });

  // What it did while nobody played it: full periods count, for a day at most.
  auto away = [&realm](Guest& guest) {
    constexpr int64_t most = 24 * 3600;
    int seconds = int(std::min(most, Character(realm, guest).data["away"].l()));
    return seconds < Definitions::getJson("offline")["add_time"].i() ? 0 : seconds;
  };
  realm.on(102701, [away](Guest& guest, SimpleMsg& m) { guest.reply(m, away(guest), 0); });
  realm.on(102704, [&realm, away](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    const Value& table = Definitions::getJson("offline");
    double periods = double(away(guest)) / std::max(1, table["add_time"].i()), level = me.data["lvl"].d();
    if (periods <= 0) return guest.refuse(m, Refusal::gone);
    me.data.set("away", 0);
    guest.reply(m);
    for (const Value& row : table["award"]) {
      if (level < row["award_level"][0].d() || level > row["award_level"][1].d()) continue;
      me.award(row["award_item"], row["award_num"], periods);
      break;
    }
  });

  // The bounties that it let go by on the last day on which it had some.
  static constexpr int bounties = 10010, bounty = 200000011;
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

  // A miner digs while nobody looks: so many of each ore an hour, see the table "loop_award".
  realm.on(102315, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    Value hire = me.data["hire"];
    int start = hire["start"].i(), time = hire["time"].i(), tier = hire["tier"].i();
    const Value& table = Definitions::getLoopAward();
    std::vector<std::pair<int, int>> dug;
    if (start + time <= realm.wall() / 1000)
      for (size_t i = 0; i < table["pt_cc"][tier].size() && time; ++i)
        dug.push_back({table["ores"][i].i(), table["pt_cc"][tier][i].i() * (time / 3600)});
    if (m.readInt()) {
      if (dug.empty()) return guest.refuse(m, Refusal::notDone);
      if (int(dug.size()) > me.freeCells()) return guest.refuse(m, Refusal::full);
      me.data.erase("hire");
      for (auto [ore, count] : std::exchange(dug, {})) me.give(ore, count, Character::got);
      start = time = tier = 0;
    }
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(start).write(time).write(tier).write(int(dug.size()));
    for (auto [ore, count] : dug) answer.write(ore).write(count);
    guest.send(answer);
  });
  realm.on(102311, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int tier = m.readInt();
    const Value &table = Definitions::getLoopAward(), &price = table["money"][tier];
    if (price.none() || !me.data["hire"].none()) return guest.refuse(m, Refusal::notDone);
    bool ingots = price[0].i() == MoneyUtil::Yuanbao;
    if (ingots ? !me.pay("yb", price[1].i()) : !me.payGold(price[1].i()))
      return guest.refuse(m, ingots ? Refusal::noIngots : Refusal::noGold);
    me.data.set(
        "hire",
        Value::object({{"start", realm.wall() / 1000}, {"time", table["max_time"][tier]}, {"tier", tier}}));
    realm.changed();
    guest.reply(m);
  });

  // What the floors of the tower teach, see Tower.cpp.
  realm.on(103414, [&realm](Guest& guest, SimpleMsg& m) {
    guest.reply(m, Character(realm, guest).data["tower"].i() / 5, 0);
  });
  realm.on(103113, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    const Value& step = Definitions::getTongGuan("info")[m.readInt()];
    Value had = me.data.has("talents") ? me.data["talents"] : Value::list();
    int best = me.data["tower"].i();
    if (step.none() || step["guankayaoqiu"].i() > best || step["cost_talent"].i() > best / 5)
      return guest.refuse(m, Refusal::gone);
    had.push(step["keji_id"]);
    me.data.set("talents", had);
    realm.changed();
    guest.reply(m);
  });
});
