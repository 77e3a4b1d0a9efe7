// What feasts give, and for what: the settings of the group 9999 say so, and which one it is stands in
// "feasts".
#include <algorithm>

#include "data/time/DateUtil.h"
#include "people/Rankings.h"
#include "realm/Activities.h"
#include "realm/Crowd.h"
#include "realm/Realm.h"
#include "realm/Refusal.h"

namespace {

enum Page {
  blessings = 10000,
  overlord,
  tokens = 10004,
  boxes,
  shop,
  recharge,
  hunted,
  gathered,
  signIn = 10013
};
constexpr int pointsCell = 20;

Value of(const Value& items, const Value& counts) {
  return Value::object({{"award", items}, {"awardNum", counts}});
}
int count(Character& me, int id, const std::string& what) { return kept(me, id)[what].i(); }
void add(Character& me, int id, const std::string& what, int more) {
  kept(me, id).set(what, count(me, id, what) + more);
}
std::string had(int row) { return "had" + std::to_string(row); }

// The shop has other goods every half a day, the first of them cheaper.
int goodOf(const Value& settings, int shift, int row) {
  return (shift * 2 + row) % std::max(1, int(settings["awarditem"].size()));
}
int shiftNow() {
  const DateUtil::Date now = DateUtil::SeverDate();
  return now.day * 2 + (now.hours >= 12);
}
int tenths(int row) { return row ? 8 : 6; }

const Rules feastRules([](Realm& realm, const Ref<Crowd>& crowd) {
  activity({.id = blessings,
            .again = true,
            .reached =
                [](Character& me, const Value& settings, int row) {
                  return count(me, blessings, "points") >= settings["cost"][row].i() &&
                         count(me, blessings, had(row)) < settings["limits"][row].i();
                },
            .lists = [](Character&,
                        const Value& settings) { return of(settings["awarditem"], settings["awardnum"]); },
            .beyond =
                [](Character& me, const Value& settings) {
                  const int rows = int(settings["limits"].size());
                  std::vector<int> cells(size_t(pointsCell + 1 - rows));
                  for (int row = 0; row < rows; ++row) cells[size_t(row)] = count(me, blessings, had(row));
                  cells.back() = count(me, blessings, "points");
                  return cells;
                },
            .pay =
                [](Character& me, const Value& settings, int row) {
                  add(me, blessings, "points", -settings["cost"][row].i());
                  add(me, blessings, had(row), 1);
                  return 0;
                }});
  activity({.id = overlord,
            .reached = [](Character& me, const Value&, int) { return count(me, hunted, "count") >= 1000; },
            .lists =
                [](Character&, const Value& settings) {
                  return of(Value::list({settings["awarditem"]}), Value::list({settings["awardnum"]}));
                }});
  activity({.id = tokens,
            .again = true,
            .counts = "awardnum",
            .reached =
                [](Character& me, const Value& settings, int row) {
                  return me.count(settings["costitem"][row].i()) >= settings["costnum"][row].i();
                },
            .pay =
                [](Character& me, const Value& settings, int row) {
                  return me.take(settings["costitem"][row].i(), settings["costnum"][row].i())
                             ? 0
                             : int(Refusal::noMaterial);
                }});
  activity({.id = boxes,
            .again = true,
            .sold = true,
            .lists =
                [](Character&, const Value& settings) {
                  const Value& box = settings["awarditem"][0];
                  return of(Value::list({box, box}), settings["awardnum"]);
                },
            .pay =
                [](Character& me, const Value& settings, int row) {
                  return me.pay("yb", settings["costgold"][row].i()) ? 0 : int(Refusal::noIngots);
                }});
  activity({.id = shop,
            .again = true,
            .sold = true,
            .lists =
                [](Character&, const Value& settings) {
                  Value items = Value::list(), counts = Value::list();
                  for (int row = 0; row < settings["refreshnum"][0].i(); ++row) {
                    items.push(settings["awarditem"][goodOf(settings, shiftNow(), row)]);
                    counts.push(1);
                  }
                  return of(items, counts);
                },
            .before =
                [](Character& me, const Value& settings) {
                  std::vector<int> cells;
                  const int rows = settings["refreshnum"][0].i(), shift = shiftNow();
                  for (int row = 0; row < rows; ++row) cells.push_back(goodOf(settings, shift, row) + 1);
                  for (int row = 0; row < settings["discountnum"][0].i(); ++row) cells.push_back(tenths(row));
                  for (int row = 0; row < rows; ++row)
                    cells.push_back(count(me, shop, had(shift * 100 + row)));
                  return cells;
                },
            .beyond = [](Character&, const Value&) { return std::vector<int>{shiftNow() % 2 * 1200}; },
            .pay =
                [](Character& me, const Value& settings, int row) {
                  const int shift = shiftNow(), good = goodOf(settings, shift, row);
                  const int price = settings["awardprice"][good].i();
                  const bool cheaper = row < settings["discountnum"][0].i();
                  if (count(me, shop, had(shift * 100 + row)) >= settings["limits"][good].i())
                    return int(Refusal::soldOut);
                  if (!me.pay("yb", cheaper ? price * tenths(row) / 10 : price))
                    return int(Refusal::noIngots);
                  add(me, shop, had(shift * 100 + row), 1);
                  return 0;
                }});
  static constexpr auto sum = [](const Character& me, const Value& settings) {
    int all = 0;
    for (auto [date, ingots] : me.data["recharged"]["days"].items())
      if (Value(date).i() >= settings["begun"].i()) all += ingots.i();
    return all;
  };
  activity(
      {.id = recharge,
       .counts = "awardnum",
       .reached = [](Character& me, const Value& settings,
                     int row) { return sum(me, settings) >= settings["TXT"][row].i(); },
       .beyond = [](Character& me, const Value& settings) { return std::vector<int>{sum(me, settings)}; }});
  auto deeds = []<int id>() {
    activity(
        {.id = id,
         .counts = "awardnum",
         .reached = [](Character& me, const Value& settings,
                       int row) { return count(me, id, "count") >= settings["TXT"][row].i(); },
         .before = [](Character& me, const Value&) { return std::vector<int>{count(me, id, "count")}; }});
  };
  deeds.operator()<hunted>();
  deeds.operator()<gathered>();
  activity({.id = signIn, .counts = "awardnum", .reached = [](Character&, const Value& settings, int day) {
              return day == settings["daynow"][0].i() - 1;
            }});

  // Deeds count while a feast is on. One beast in fifty has something that belongs to it, and after fifty its
  // own foe is not far.
  realm.count([&realm, crowd](Guest& guest, std::string_view deed, int what) {
    constexpr int rare = 50, grown = 30;
    const bool hunts = deed == "kill";
    if (!hunts && deed != "gather" && deed != "draw") return;
    const Value feast = realm.settings(guest, tokens);
    if (feast.none()) return;
    Character me(realm, guest);
    if (deed == "draw") {
      kept(me, blessings, realm.settings(guest, blessings));
      return add(me, blessings, "points", std::max(1, what));
    }
    const int id = hunts ? hunted : gathered;
    kept(me, id, feast);  // it may be another feast than last time
    add(me, id, "count", 1);
    if (!me.data.has("ranked")) me.data.set("ranked", Value::object());
    Value(me.data["ranked"])
        .set(std::to_string(hunts ? PaihangVo::festivalSouls : PaihangVo::festivalGems),
             count(me, id, "count"));
    const int nth = count(me, id, "count") % rare;
    if (hunts && nth == 1) me.give(feast["costitem"][0].i(), 1, Character::got);
    if (hunts && !nth && me.data["lvl"].i() >= grown)
      crowd->wilds.ambush(me.data["id"].l(), feast["foe"].i(), 1);
  });

  // Whoever missed days of signing in gets the first of them, for ingots.
  realm.deed("feastSign", [&realm](Guest& guest, const Value&) {
    const Value settings = realm.settings(guest, signIn);
    Character me(realm, guest);
    Value mine = kept(me, signIn, settings);
    if (!mine.has("taken")) mine.set("taken", Value::object());
    for (int day = 0; day < std::min(settings["daynow"][0].i(), int(settings["award"].size())); ++day) {
      if (mine["taken"].has(std::to_string(day))) continue;
      if (!me.pay("yb", settings["cost"][0].i())) return;
      me.award(settings["award"][day], settings["awardnum"][day]);
      Value(mine["taken"]).set(std::to_string(day), true);
      return realm.changed();
    }
  });
});

}  // namespace
