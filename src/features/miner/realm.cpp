// A miner digs while nobody looks: so many of each ore an hour, see the table "loop_award".
#include "realm/Realm.h"
#include "data/MoneyUtil.h"
#include "data/table/Tables.h"
#include "realm/Refusal.h"

const Rules minerRules([](Realm& realm, const Ref<Crowd>&) {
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
    m.readInt();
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
});
