#include "Activities.h"

#include <algorithm>

#include "Realm.h"
#include "Refusal.h"
#include "base/Text.h"
#include "data/ItemUtil.h"
#include "data/table/Tables.h"
#include "data/time/DateUtil.h"

namespace {

enum State { later, open, taken, gone };

std::map<int, Activity>& activities() {
  static std::map<int, Activity> all;
  return all;
}
Activity activityOf(int id) {
  auto found = activities().find(id);
  return found == activities().end() ? Activity{id} : found->second;
}

Value settingsOf(const Realm& realm, int id) {
  for (auto [group, entries] : realm.blocks.items())
    if (!entries[id].none()) return entries[id];
  return {};
}

// What is remembered about it; of the day alone when it comes again every day.
Value keptOf(Character& me, const Activity& rules) {
  std::string id = std::to_string(rules.id);
  int day = rules.daily ? DateUtil::getSevertTime() : 0;
  if (!me.data.has("rewards")) me.data.set("rewards", Value::object());
  Value all = me.data["rewards"];
  if (all[id]["day"].i() != day || !all.has(id))
    all.set(id, Value::object({{"day", day}, {"taken", Value::object()}}));
  return all[id];
}

bool hasReached(Character& me, const Value& settings, int row) {
  constexpr int minute = 60;
  for (const char* list : {"level", "awardlvl"})
    if (settings.has(list) &&
        !ItemUtil::CanuseLvl(settings[list][row].i(), me.data["lvl"].i(), me.data["rebirth"].i()))
      return false;
  if (settings.has("online") && me.online() < settings["online"][row].i() * minute) return false;
  return !settings.has("everyday") || me.rechargedToday() >= settings["everyday"][row].i();
}

// How many of a limited reward all players together have had.
Value usedOf(Realm& realm, int id) {
  if (!realm.state.has("used")) realm.state.set("used", Value::object());
  Value all = realm.state["used"];
  std::string name = std::to_string(id);
  if (!all.has(name)) all.set(name, Value::object());
  return all[name];
}

std::vector<int> statesOf(Realm& realm, Character& me, int id) {
  Activity rules = activityOf(id);
  Value settings = settingsOf(realm, id), kept = keptOf(me, rules)["taken"], used = usedOf(realm, id);
  std::vector<int> all;
  if (rules.before) all = rules.before(me, settings);
  for (int row = 0; row < int(settings["award"].size()); ++row) {
    bool limited = settings["awardLimit"].size() && used[row].i() >= settings["awardLimit"][row].i();
    bool earned = rules.reached ? rules.reached(me, settings, row) : hasReached(me, settings, row);
    all.push_back(kept.has(std::to_string(row)) && !rules.again ? taken
                  : limited                                     ? gone
                  : earned                                      ? open
                                                                : later);
  }
  if (rules.beyond)
    for (int cell : rules.beyond(me, settings)) all.push_back(cell);
  return all;
}

SimpleCmd usedBy(Realm& realm, int id) {
  Value used = usedOf(realm, id);
  size_t rows = settingsOf(realm, id)["awardLimit"].size();
  SimpleCmd message(800605);
  message.write(id).write(int(rows));
  for (size_t row = 0; row < rows; ++row) message.write(used[row].i());
  return message;
}

int claim(Realm& realm, Character& me, int id, int number) {
  Activity rules = activityOf(id);
  Value settings = settingsOf(realm, id), used = usedOf(realm, id);
  int row = number - rules.first;
  std::vector<int> states = statesOf(realm, me, id);
  size_t cell = size_t(row) + (rules.before ? rules.before(me, settings).size() : 0);
  if (row < 0 || row >= int(settings["award"].size()) || states[cell] != open) return Refusal::notDone;
  auto list = [](const Value& given) { return given.isList() ? given : Value::list({given}); };
  Value items = list(settings["award"][row]), counts = list(settings["awardNum"][row]);
  if (!me.hasRoom(items, counts)) return Refusal::full;
  if (int code = rules.pay ? rules.pay(me, settings, row) : 0) return code;
  me.award(items, counts);
  Value(keptOf(me, rules)["taken"]).set(std::to_string(row), true);
  if (settings["awardLimit"].size()) {
    used.set(std::to_string(row), used[row].i() + 1);
    realm.tellAll(usedBy(realm, id));
  }
  realm.changed();
  return 0;
}

}  // namespace

void activity(const Activity& activity) { activities()[activity.id] = activity; }

const Rules activityRules([](Realm& realm, const Ref<Crowd>&) {
  realm.on(101802, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int id = m.readInt();
    if (settingsOf(realm, id)["awardLimit"].size()) guest.send(usedBy(realm, id));
    std::vector<int> states = statesOf(realm, me, id);
    SimpleCmd answer = Guest::answerTo(m).write(id).write(int(states.size()));
    for (int state : states) answer.write(state);
    guest.send(answer);
  });
  realm.on(100640, [&realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    int id = m.readInt(), number = m.readInt();
    guest.answer(m, claim(realm, me, id, number));
  });
  activity({.id = 1004, .daily = true, .beyond = [](Character& me, const Value&) {
              return std::vector<int>{me.online()};
            }});
  activity({.id = 1008, .daily = true, .beyond = [](Character& me, const Value&) {
              return std::vector<int>{me.rechargedToday()};
            }});
});

void recharged(Realm& realm, Guest& guest, int ingots) {
  constexpr int vip = 20;
  Character me(realm, guest);
  int today = me.rechargedToday() + ingots, all = me.data["recharged"]["all"].i() + ingots;
  me.data.set("recharged",
              Value::object({{"day", DateUtil::getSevertTime()}, {"today", today}, {"all", all}}));
  me.earn("yb", ingots);
  int level = 0;
  for (const Value& row : Definitions::getVIP("vip_item"))
    if (row.has("gold_tote") && all >= row["gold_tote"][0].i()) ++level;
  if (level <= me.data["vip"].i()) return;
  me.data.set("vip", level);
  guest.push(800004, me.id(), int(vip), level);
}
