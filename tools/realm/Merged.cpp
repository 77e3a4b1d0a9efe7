// What runs while servers have just merged: a merchant with goods of both towns, packs that are cheaper, and
// who comes on the last evenings.
#include <numeric>
#include <random>

#include "Crowd.h"
#include "Realm.h"
#include "Refusal.h"
#include "base/Clock.h"
#include "base/Loop.h"
#include "base/Text.h"
#include "data/MoneyUtil.h"
#include "data/table/Tables.h"
#include "data/time/Hours.h"

namespace {

using Definitions::getHefuData;

// From 1 on the day of the merger; 0: that server was never merged.
int dayOf(Realm& realm, const Guest& guest) {
  return Realm::places[guest.place - 1].merged < 0 ? 0 : realm.age(guest) + 1;
}
bool runs(Realm& realm, const Guest& guest, const Value& row) {
  const int day = dayOf(realm, guest), first = row["day"].i();
  return day >= first && day < first + row["next"].i() && day > 0;
}

// One of the goods of a table, for its price; 0, or why not.
int sell(Character& me, const Value& table, int good, int kind) {
  const int item = table["item_id"][good].i(), count = table["item_num"][good].i();
  if (!item) return Refusal::gone;
  if (!me.hasRoom(item, count)) return Refusal::full;
  const bool bound = kind == MoneyUtil::YuanBaoBind;
  if (!me.pay(bound ? "bdyuanbao" : "yb", table["item_price"][good].i())) return Refusal::noIngots;
  me.give(item, count, Character::bought);
  return 0;
}

class Merchant : public Counted {
 public:
  explicit Merchant(Realm& realm) : realm_(realm) {}

  void tell(Guest& guest, SimpleMsg& m) {
    if (!runs(realm_, guest, table())) return guest.refuse(m, Refusal::gone);
    Character me(realm_, guest);
    const Value has = goods(me);
    SimpleCmd answer = Guest::answerTo(m).write(int((two - realm_.wall() % two) / 1000));
    answer.write(int(has["goods"].size() + has["bought"].size()));
    for (const char* list : {"goods", "bought"})
      for (const Value& cell : has[list]) answer.write(cell.i());
    guest.send(answer);
  }
  int change(Guest& guest) {
    Character me(realm_, guest);
    if (!runs(realm_, guest, table())) return Refusal::gone;
    if (!me.pay("yb", table()["refresh_gold"].i())) return Refusal::noIngots;
    draw(me);
    return 0;
  }
  int sells(Guest& guest, int good) {
    Character me(realm_, guest);
    if (!runs(realm_, guest, table())) return Refusal::gone;
    const Value has = goods(me);
    for (size_t i = 0; i < has["goods"].size(); ++i) {
      if (has["goods"][i].i() != good || has["bought"][i].i()) continue;
      const int code = sell(me, table(), good, table()["price_type"][good].i());
      if (!code) Value(has["bought"]).set(i, 1);
      realm_.changed();
      return code;
    }
    return Refusal::gone;
  }

 private:
  static constexpr int64_t two = 2 * 3600'000;
  static const Value& table() { return getHefuData("shenmi"); }

  Value goods(Character& me) {
    if (me.data["merchant"]["hours"].l() != realm_.wall() / two) draw(me);
    return me.data["merchant"];
  }
  void draw(Character& me) {
    constexpr size_t shown = 4;
    std::vector<int> all(table()["item_id"].size());
    std::iota(all.begin(), all.end(), 0);
    std::ranges::shuffle(all, chance_);
    Value goods = Value::list(), bought = Value::list();
    for (size_t i = 0; i < std::min(shown, all.size()); ++i) goods.push(all[i]), bought.push(0);
    me.data.set("merchant",
                Value::object({{"hours", realm_.wall() / two}, {"goods", goods}, {"bought", bought}}));
    realm_.changed();
  }

  Realm& realm_;
  std::minstd_rand chance_{std::random_device()()};
};

// He stands there from his hour on, until he is beaten or has waited long enough.
class Evenings : public Counted {
 public:
  Evenings(Realm& realm, const Ref<Crowd>& crowd) : realm_(realm), crowd_(crowd) {
    constexpr int often = 1000;
    crowd->settled.push_back(on(this, [this] { Loop::timer.doLoop(often, on<&Evenings::tick>(this)); }));
  }
  void fell(int model) {
    if (here_ && model == model_) beaten_ = day_, fell_ = Clock::now();
  }

 private:
  void tick() {
    constexpr int lies = 5000, came = 101;
    constexpr int64_t aDay = 86'400'000;
    for (const Realm::Place& place : Realm::places)
      if (place.merged >= 0) day_ = int((realm_.wall() - realm_.began()) / aDay) + place.merged + 1;
    Value now;
    for (const Value& row : getHefuData("boss"))
      if (row["day"].i() == day_ && Hours::of({}, row["open"], row["close"]).now() >= 0) now = row;
    const bool over = now.none() || beaten_ == day_;
    if (here_ && over && Clock::now() > fell_ + lies) crowd_->dismiss(std::exchange(here_, 0));
    if (here_ || over) return;
    model_ = now["monster"].i();
    const std::string way = now["way"].s();
    const auto cell = split(way, ",");
    const int scene = int(toNumber(cell[1]));
    here_ = crowd_->come(model_, scene, {toNumber(cell[2]), toNumber(cell[3])});
    for (const Ref<Guest>& guest : realm_.players())
      if (dayOf(realm_, *guest)) realm_.notice(Character(realm_, *guest).data["id"].l(), came, model_, scene);
  }

  Realm& realm_;
  const Ref<Crowd> crowd_;
  int day_ = 0, beaten_ = 0, model_ = 0;
  int64_t here_ = 0, fell_ = 0;
};

}  // namespace

const Rules mergedRules([](Realm& realm, const Ref<Crowd>& crowd) {
  auto merchant = make<Merchant>(realm);
  realm.on(100644, [merchant](Guest& guest, SimpleMsg& m) { merchant->tell(guest, m); });
  realm.on(100645, [merchant](Guest& guest, SimpleMsg& m) { guest.answer(m, merchant->change(guest)); });
  realm.on(100646,
           [merchant](Guest& guest, SimpleMsg& m) { guest.answer(m, merchant->sells(guest, m.readInt())); });
  realm.on(100647, [&realm](Guest& guest, SimpleMsg& m) {
    const Value& table = getHefuData("xianshi");
    Character me(realm, guest);
    guest.answer(
        m, runs(realm, guest, table) ? sell(me, table, m.readInt(), MoneyUtil::Yuanbao) : int(Refusal::gone));
  });
  auto evenings = make<Evenings>(realm, crowd);
  realm.count([evenings](Guest&, std::string_view deed, int what) {
    if (deed == "kill") evenings->fell(what);
  });
});
