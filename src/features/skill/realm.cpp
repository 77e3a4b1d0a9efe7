// What a character has learned, the slots that it uses it from, and how it fights by itself.
#include "realm/Realm.h"
#include "data/table/ItemConst.h"
#include "data/table/Tables.h"
#include "realm/Refusal.h"

namespace {

constexpr int basic = 411000001, gathers = 410000006;  // everybody can do these
constexpr int lastLevel = 7;                           // from there it breaks through
constexpr int slots = 20;

void tellLearned(Guest& guest, int skill) { guest.push(800311, skill); }

}  // namespace

int Character::skill(int id) const {
  if (int level = data["skills"][id].i()) return level;
  const Value& row = Definitions::getSkill(id).row;
  bool inborn = row["realm_level"].i() == 1 && row["pre_skill"].i() && row["type"].i() == data["faction"].i();
  return inborn || id == basic || id == gathers;
}

void Character::setSkill(int id, int level) {
  if (!data.has("skills")) data.set("skills", Value::object());
  Value(data["skills"]).set(std::to_string(id), level);
  realm_.changed();
}

const Rules skillRules([](Realm& realm, const Ref<Crowd>& crowd) {
  realm.on(100207, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    std::vector<int> learned;
    for (auto [id, row] : Definitions::getJson("skill").items())
      if (int skill = Value(id).i(); me.skill(skill)) learned.push_back(skill);
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(int(learned.size()));
    for (int skill : learned) answer.write(skill).write(me.skill(skill)).write(0).write(0);  // ready to use
    guest.send(answer);
  });

  realm.on(100208, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int skill = m.readInt(), level = me.skill(skill);
    const Value& row = Definitions::getSkill(skill).row;
    if (!level) return guest.refuse(m, Refusal::notLearned);
    if (level < lastLevel) {
      const Value& next = Definitions::getSkillprop(skill)[level];
      if (next.none() || me.data["lvl"].i() < next["up_lv"].i()) return guest.refuse(m, Refusal::lowLevel);
      if (next.has("up_id") && next["up_id"][0].i() <= 0) return guest.refuse(m, Refusal::notDone);
      if (!me.payGold(next["up_num"][0].i())) return guest.refuse(m, Refusal::noGold);
      me.setSkill(skill, level + 1);
      guest.reply(m, skill);
      constexpr int raised = 15;
      return guest.push(800309, me.id(), int(raised), skill, 0, level + 1, 0);
    }
    int better = row["pre_skill"].i();
    if (!better || me.skill(better)) return guest.refuse(m, Refusal::known);
    if (!me.take(Definitions::getSkill(better).row["item_id"].i(),
                 Definitions::getSkillprop(better)[0]["up_num"][0].i()))
      return guest.refuse(m, Refusal::noMaterial);
    me.setSkill(better, 1);
    guest.reply(m, skill);
    tellLearned(guest, better);
  });
  realm.effect("skillbook", [&realm](Guest& guest, const Value& value, int) {
    int skill = value[0].i();
    Character me(realm, guest);
    if (me.skill(skill)) return int(Refusal::known);
    me.setSkill(skill, 1);
    tellLearned(guest, skill);
    realm.did(guest, "learn", skill);
    return 0;
  });

  realm.on(100011, [&realm](Guest& guest, SimpleMsg& m) {
    Value kept = Character(realm, guest).data["slots"];
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(int(kept.size()));
    for (auto [slot, id] : kept.items()) answer.write(Value(slot).i()).write(id.i());
    guest.send(answer);
  });
  realm.on(100012, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int slot = m.readInt(), id = m.readInt();
    constexpr int treasures = 462;
    bool own = ItemConst::getItemtype(id) != ItemConst::skill || id / 1'000'000 == treasures || me.skill(id);
    if (slot < 0 || slot >= slots || !own) return guest.refuse(m, Refusal::notLearned);
    if (!me.data.has("slots")) me.data.set("slots", Value::object());
    Value(me.data["slots"]).set(std::to_string(slot), id);
    realm.changed();
    guest.reply(m);
  });

  // The numbers that say how it drinks, fights and picks up by itself. Nobody comes without any.
  realm.on(101304, [&realm](Guest& guest, SimpleMsg& m) {
    Value kept = Character(realm, guest).data["assist"];
    constexpr int usual[] = {1, 80, 1, 80, 0, 0, 1, 1, 411000009, 1, 0, 1, 0, 1, 1, 0, 1, 1,
                             1, 1,  1, 1,  0, 0, 0, 0, 0,         0, 0, 0, 0, 0, 0, 0, 0};
    if (!kept.size()) {
      kept = Value::list();
      for (int value : usual) kept.push(value);
    }
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(int(kept.size()));
    for (const Value& value : kept) answer.write(value.i());
    guest.send(answer);
  });
  realm.on(101301, [&realm](Guest& guest, SimpleMsg& m) {
    Value kept = Value::list();
    for (int left = m.readCount(4); left > 0; --left) kept.push(m.readInt());
    Character(realm, guest).data.set("assist", kept);
    realm.changed();
  });
});
