// Heroes: each follows a player, strikes whom he strikes, falls, and is back after a while.
#include <algorithm>

#include "base/Loop.h"
#include "data/ItemUtil.h"
#include "data/table/Tables.h"
#include "data/time/DateUtil.h"
#include "realm/Crowd.h"
#include "realm/Realm.h"
#include "realm/Refusal.h"

namespace {

constexpr int back = 60;        // seconds
constexpr int firstGrades = 6;  // grades that come with the days

// The days of play before this one.
void countDay(Value& role) {
  int today = DateUtil::getSevertTime();
  const Value& known = role["days"];
  if (known["last"].i() == today) return;
  int before = known.none() ? 0 : known["before"].i() + 1;
  role.set("days", Value::object({{"last", today}, {"before", before}}));
}

class Heroes : public Counted {
 public:
  Heroes(Realm& realm, Ref<Crowd> crowd) : realm_(realm), crowd_(std::move(crowd)) {
    Loop::timer.doLoop(500, on<&Heroes::live>(this));
  }

  // His master came to a scene, or he is somebody else by now.
  void follow(const Value& role) {
    const Value& hero = role["hero"];
    if (!hero["grade"].i() || hero["fell"].i()) return;
    int64_t id = role["id"].l();
    Value& body = bodies_[id];
    int hurt = body["hp"].i();
    body = bodyOf(role);
    if (hurt) body.set("hp", std::min(hurt, body["life"].i()));
    crowd_->accompany(id, body);
  }

  // Some of the people who stroll are not alone, either.
  void settle() {
    constexpr int grownUp = 32, aGrade = 5;  // levels
    int count = 0;
    std::vector<Value> all;
    crowd_->stroller([&](const Value& one) {
      if (one["lvl"].i() >= grownUp && count++ % 3 == 1) all.push_back(one);
      return false;
    });
    for (Value& one : all) {
      int grade = std::min((one["lvl"].i() - grownUp) / aGrade + 1, firstGrades);
      one.set("hero", Value::object({{"faction", count++ % 3 + 1}, {"grade", grade}, {"level", 0}}));
      follow(one);
    }
  }

  // He is stronger than before.
  void grow(Guest& guest) {
    constexpr int most = 8;
    Value me = Character(realm_, guest).data, body = bodies_[me["id"].l()], now = bodyOf(me);
    if (body.none()) return;
    for (const char* field : {"life", "blow"}) body.set(field, now[field]);
    body.erase("hp");
    SimpleCmd change(800309);
    change.write(wide(idOf(me))).write(int(most)).write(now["life"].i()).write(0).write(0);
    crowd_->tell(idOf(me), change);
  }

  void write(SimpleCmd& to, const Value& role) const {
    const Value& hero = role["hero"];
    int grade = hero["grade"].i(), faction = hero["faction"].i();
    if (!grade) {
      to.write(Int64());
      for (int i = 0; i < 13; ++i) to.write(0);
      return;
    }
    auto body = bodies_.find(role["id"].l());
    const Value& row = Definitions::getPetTran1(grade);
    int most = bodyOf(role)["life"].i();
    bool hurt = body != bodies_.end() && body->second.has("hp");
    to.write(wide(idOf(role))).write(row["jid"][faction - 1].i()).write(faction).write(hero["level"].i());
    to.write(role["days"]["before"].i()).write(grade);
    to.write(hero["fell"].i() ? 0 : hurt ? body->second["hp"].i() : most).write(hero["fell"].i());
    for (int i = 0; i < 5; ++i) to.write(0);  // wings of his own
    const Value& skills = row["skill"][faction - 1];
    to.write(int(skills.size()));
    for (const Value& skill : skills) to.write(skill.i());
  }

 private:
  static int64_t idOf(const Value& role) {
    constexpr int64_t first = 40'000'000'000;
    return first + role["id"].l();
  }

  // Half as good as his master's level makes one of his class, and what his grade and level add to that.
  static Value bodyOf(const Value& role) {
    const Value& hero = role["hero"];
    int grade = hero["grade"].i(), faction = hero["faction"].i();
    std::vector<int> all = Character::property(Value::object({{"lvl", role["lvl"]}, {"faction", faction}}));
    for (int& value : all) value /= 2;
    const Value& levels = Definitions::getPetLVL(grade);
    const Value& row = Definitions::getPetTran1(grade);
    size_t level = size_t(std::clamp(hero["level"].i(), 0, std::max(int(levels.size()) - 1, 0)));
    for (const Value& gives : {row["property"], levels[level]["property"]})
      for (size_t i = 0; i < std::min(gives.size(), all.size()); ++i)
        all[i] += (gives[i].isList() ? gives[i][faction - 1] : gives[i]).i();
    size_t attack = size_t(faction) * 2;
    return Value::object({{"kind", int(Somebody::hero)},
                          {"id", idOf(role)},
                          {"model", row["jid"][faction - 1]},
                          {"wings", row["chibang"]},
                          {"faction", faction},
                          {"gender", role["gender"]},
                          {"lvl", role["lvl"]},
                          {"ownerName", role["name"]},
                          {"life", all[0]},
                          {"blow", Value::list({all[attack], all[attack + 1]})}});
  }

  void live() {
    int now = int(realm_.wall() / 1000);
    for (auto at = bodies_.begin(); at != bodies_.end();) {
      auto [master, body] = *at++;
      Value role = crowd_->person([master](const Value& one) { return one["id"].l() == master; });
      if (!role.has("kind") && !realm_.player(master)) {
        bodies_.erase(master);
        continue;
      }
      Value hero = role["hero"];
      int fell = hero["fell"].i();
      if (!fell && body.has("hp") && !body["hp"].i()) {
        hero.set("fell", now);
      } else if (fell && now >= fell + back) {
        hero.erase("fell");
        bodies_[master] = Value();
        follow(role);
      }
    }
  }

  Realm& realm_;
  const Ref<Crowd> crowd_;
  std::map<int64_t, Value> bodies_;  // by whom they follow
};

}  // namespace

const Rules heroRules([](Realm& realm, const Ref<Crowd>& crowd) {
  auto heroes = make<Heroes>(realm, crowd);
  if (realm.lively) crowd->settled.push_back(on<&Heroes::settle>(heroes.get()));
  crowd->entered.push_back([&realm, all = heroes.get()](Guest& guest) {
    Value me = Character(realm, guest).data;
    countDay(me);
    all->follow(me);
  });
  realm.on(100622, [&realm, heroes](Guest& guest, SimpleMsg& m) {
    Value me = Character(realm, guest).data;
    countDay(me);  // the next one may just have begun
    SimpleCmd answer = Guest::answerTo(m);
    heroes->write(answer, me);
    guest.send(answer);
  });
  realm.on(100607, [&realm, crowd, heroes](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int faction = m.readInt();
    if (faction < 1 || faction > 3 || me.data["hero"]["grade"].i()) return guest.refuse(m, Refusal::useless);
    me.data.set("hero", Value::object({{"faction", faction}, {"grade", 1}, {"level", 0}}));
    realm.changed();
    guest.reply(m);
    heroes->follow(me.data);
    realm.did(guest, "hero");
    constexpr int crossroads = 16001, farewell = 3000;  // the other two go home
    if (me.data["scene"].i() == crossroads)
      Loop::timer.doOnce(farewell, on(&guest, [crowd, &guest] { crowd->rooms.goBack(guest); }));
  });
  realm.on(100617, [&realm, heroes](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    Value hero = me.data["hero"];
    int level = hero["level"].i();
    const Value& rows = Definitions::getPetLVL(hero["grade"].i());
    if (rows.size() < 2 || level >= int(rows.size())) return guest.refuse(m, Refusal::useless);
    if (!me.payGold(rows[size_t(level)]["cost_money"].i())) return guest.refuse(m, Refusal::noGold);
    hero.set("level", level + 1);
    guest.reply(m, level + 1);
    heroes->grow(guest);
  });
  realm.on(100621, [&realm, heroes](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    Value hero = me.data["hero"];
    int wanted = m.readInt(), now = hero["grade"].i();
    const Value &row = Definitions::getPetTran1(wanted), &before = Definitions::getPetTran1(now);
    if (!now || row.none() || wanted <= now) return guest.refuse(m, Refusal::useless);
    if (wanted <= firstGrades) {
      int vip = row["vip"].i();
      bool free = me.data["days"]["before"].i() >= row["day"].i() || (vip && me.data["vip"].i() >= vip);
      if (!free && !me.pay("yb", row["gold"].i() - before["gold"].i()))
        return guest.refuse(m, Refusal::noIngots);
    } else if (wanted != now + 1 || hero["level"].i() < int(Definitions::getPetLVL(now).size())) {
      return guest.refuse(m, Refusal::notDone);
    } else if (!ItemUtil::CanuseLvl(row["level"].i(), me.data["lvl"].i(), me.data["rebirth"].i())) {
      return guest.refuse(m, Refusal::lowLevel);
    }
    hero.set("grade", wanted);
    hero.set("level", 0);
    realm.changed();
    guest.reply(m, 1, wanted);
    heroes->follow(me.data);
    for (int grade = now; grade < wanted; ++grade) realm.did(guest, "hero");
  });
  realm.on(100618, [&realm, heroes](Guest& guest, SimpleMsg& m) {  // another class
    Character me(realm, guest);
    int faction = m.readInt(), item = m.readInt();
    Value hero = me.data["hero"];
    bool leads = Definitions::getItem(item).row["open"].s() == "zhuanzhi";
    if (!hero["grade"].i() || !leads || faction < 1 || faction > 3 || faction == hero["faction"].i())
      return guest.refuse(m, Refusal::useless);
    if (!me.take(item)) return guest.refuse(m, Refusal::gone);
    hero.set("faction", faction);
    realm.changed();
    guest.reply(m);
    heroes->follow(me.data);
  });
});
