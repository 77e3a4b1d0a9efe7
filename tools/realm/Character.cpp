#include "Character.h"

#include <algorithm>

#include "Realm.h"
#include "base/Clock.h"

namespace {
constexpr std::string_view kinds[] = {"yb", "bdyuanbao", "money", "gift"};

int manaOf(int level) { return 260 + level * 40; }

void writeItem(SimpleCmd& to, const Value& item) {
  to.write(item["seq"].i()).write(item["cid"].i()).write(item["count"].i());
  bool equipment = item["cid"].s().starts_with('1');
  // Bound or not, then: experience and uses; or enhancement, appraisal, luck and the like.
  for (int left = equipment ? 8 : 4; left > 0; --left) to.writeInt(0);
}
}  // namespace

Character::Character(Realm& realm, Guest& guest)
    : data(realm.account(guest.account)["roles"][guest.role]), realm_(realm), guest_(guest) {}

Int64 Character::id() const { return {uint32_t(data["id"].l()), uint32_t(data["id"].l() >> 32)}; }

void Character::earn(std::string_view kind, int amount) {
  Value money = data["money"];
  money.set(kind, money[kind].i() + amount);
  tellMoney();
}

bool Character::pay(std::string_view kind, int amount) {
  if (data["money"][kind].i() < amount) return false;
  earn(kind, -amount);
  return true;
}

void Character::tellMoney() {
  const Value& m = data["money"];
  guest_.push(800123, m["yb"].i(), m["bdyuanbao"].i(), m["money"].i(), m["gift"].i());
  realm_.changed();
}

void Character::give(int item, int count) {
  constexpr int noReason = 0;
  Value items = data["items"];
  auto same = std::ranges::find_if(items, [&](const Value& i) { return i["cid"].i() == item; });
  Value one = same == items.end() ? Value() : *same;
  if (one.none()) {
    int seq = bag + 1;
    while (std::ranges::any_of(items, [&](const Value& i) { return i["seq"].i() == seq; })) ++seq;
    one = Value::object({{"seq", seq}, {"cid", item}, {"count", 0}});
    items.push(one);
  }
  one.set("count", one["count"].i() + count);
  SimpleCmd push(800121);
  push.write(1).write(noReason);
  writeItem(push, one);
  guest_.send(push.write(count));
  realm_.changed();
}

bool Character::take(int item, int count) {
  Value items = data["items"];
  for (size_t i = 0; i < items.size(); ++i) {
    Value one = items[i];
    int left = one["count"].i() - count;
    if (one["cid"].i() != item || one["seq"].i() / 1000 * 1000 != bag || left < 0) continue;
    if (left)
      one.set("count", left);
    else
      items.erase(i);
    guest_.push(800122, 1, one["seq"].i(), count, 0);
    realm_.changed();
    return true;
  }
  return false;
}

void Character::sendContainer(const SimpleMsg& request, int base) {
  std::vector<Value> inside;
  for (const Value& item : data["items"])
    if (item["seq"].i() / 1000 * 1000 == base) inside.push_back(item);
  SimpleCmd answer = Guest::answerTo(request).write(base).write(cells).write(int(inside.size()));
  for (const Value& item : inside) writeItem(answer, item);
  guest_.send(answer);
}

void Character::setLevel(int level) {
  constexpr int levelUp = 20, innerPower = 0;
  data.set("lvl", level);
  data.erase("exp");
  guest_.push(800309, id(), levelUp, level, Int64(), healthOf(level), manaOf(level), innerPower);
  realm_.changed();
}

void Character::learn(int experience) {
  constexpr int type = 5, ofAFight = 0;
  data.set("exp", data["exp"].i() + experience);
  guest_.push(800309, id(), type, experience, 0, data["exp"].i(), 0, ofAFight);
  realm_.changed();
}

void Character::writeRecord(SimpleCmd& to) const {
  to.write(id()).write("s1." + data["name"].s()).write(data["lvl"].i()).write(data["gender"].i()).write(0);
  to.write(data["scene"].i()).writeShort(data["x"].i()).writeShort(data["y"].i());
  to.write(data["last"].i()).write(data["faction"].i()).write(data["vip"].i());
}

void Character::writeAll(SimpleCmd& to) const {
  int level = data["lvl"].i();
  const Value& m = data["money"];
  to.write(id()).write("s1." + data["name"].s()).write(level).write(data["faction"].i());
  to.write(Int64{uint32_t(data["exp"].i())}).write(data["gender"].i()).write(0);  // no title
  for (int value : {healthOf(level), healthOf(level), manaOf(level), manaOf(level)}) to.write(value);
  writeWorn(to, data);
  for (int i = 0; i < 5; ++i) to.write(0);  // rings, treasure, merit, whom it fights
  to.write(data["scene"].i()).writeShort(data["x"].i()).writeShort(data["y"].i()).write(4);
  for (std::string_view kind : kinds) to.write(m[kind].i());
  to.write(int(Clock::wall() / 1000)).write(0).write(0);  // the time, linked servers, the weapon's look
  to.write(Int64()).write(data["vip"].i());               // no guild
  for (int value : {50, 50, 0, 0}) to.write(value);       // when to drink, escort, away from the keys
  to.write(level * 120).write(0).write(0).write(level);   // power, crime, revivals, the world's level
  to.write(0).write(0).write(data["born"].i());           // titles, mining
}

// Everybody wears the first things of his calling.
void Character::writeWorn(SimpleCmd& to, const Value& role) {
  constexpr int weapons = 102101000, clothes = 102201000;
  int calling = role["faction"].i() * 100;
  to.write(weapons + calling + 1).write(clothes + calling + role["gender"].i()).write(0).write(0);
}
