// Gifts of the platform for its members. A character is one whose record has a `platform`: {type, gold, blue,
// game: levels}.
#include <algorithm>

#include "data/table/Tables.h"
#include "realm/Crowd.h"
#include "realm/Realm.h"
#include "realm/Refusal.h"

namespace {
enum Kind { game = 1, gold, blue };
enum Gift { newcomer = 1, ofALevel, daily };
int counterOf(int kind) { return -100202 - kind * 1'000'000; }  // of the day's gifts, like uses of an item
}  // namespace

const Rules platformRules([](Realm& realm, const Ref<Crowd>& crowd) {
  auto nameOf = [](int kind, int gift, int level) {
    return std::to_string(kind * 10'000 + gift * 1000 + level);
  };
  crowd->entered.push_back([&realm, nameOf](Guest& guest) {
    Character me(realm, guest);
    const Value &member = me.data["platform"], &taken = member["taken"];
    if (member.none()) return;
    auto had = [&](int kind, int gift) {
      return gift == daily ? me.usedToday(counterOf(kind)) : int(taken.has(nameOf(kind, gift, 0)));
    };
    SimpleCmd told(800315);
    told.write(member["type"].i())
        .write(member["gold"].i())
        .write(0)
        .write(had(gold, newcomer))
        .write(had(gold, daily));
    told.write(member["blue"].i()).write(0).write(0).write(had(blue, daily));
    told.write(member["game"].i()).write(had(game, newcomer)).write(had(game, daily));
    std::vector<int> levels;
    for (const Value& row : Definitions::getYellow(gold)["realm"])
      if (taken.has(nameOf(gold, ofALevel, row["realm"].i()))) levels.push_back(row["realm"].i());
    told.write(int(levels.size()));
    for (int level : levels) told.write(level);
    guest.send(told.write(0).write(0));
  });
  realm.on(100202, [&realm, nameOf](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    const int kind = m.readInt(), gift = m.readInt(), level = m.readInt();
    Value member = me.data["platform"];
    const Value& table = Definitions::getYellow(kind);
    const int rank = member[kind == gold ? "gold" : kind == blue ? "blue" : "game"].i();
    Value award = gift == newcomer ? table["new_hand"] : Value();
    if (gift == daily)
      award = table["vip"][std::clamp(rank - 1, 0, std::max(0, int(table["vip"].size()) - 1))];
    for (const Value& row : table["realm"])
      if (gift == ofALevel && row["realm"].i() == level && me.data["lvl"].i() >= level) award = row;
    if (!member.has("taken")) member.set("taken", Value::object());
    Value taken = member["taken"];
    const std::string name = nameOf(kind, gift, level);
    if (rank <= 0 || award.none() || (gift == daily ? me.usedToday(counterOf(kind)) > 0 : taken.has(name)))
      return guest.refuse(m, Refusal::notDone);
    if (!me.hasRoom(award["award_item"], award["award_num"])) return guest.refuse(m, Refusal::full);
    if (gift == daily)
      me.use(counterOf(kind), 1);
    else
      taken.set(name, true);
    me.award(award["award_item"], award["award_num"]);
    realm.changed();
    guest.reply(m);
  });
});
