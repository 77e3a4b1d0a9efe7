// Places that have hours, a time to stay, or somebody who must be beaten first: the prison, the tomb of
// beasts, the market, the chiefs of the first days, and where one rests.
#include <algorithm>

#include "base/Loop.h"
#include "data/table/Tables.h"
#include "data/time/DateUtil.h"
#include "data/time/Hours.h"
#include "realm/Crowd.h"
#include "realm/Ground.h"
#include "realm/News.h"
#include "realm/Realm.h"
#include "realm/Refusal.h"

namespace {

constexpr int prison = 11600, tomb = 11800, contest = 11900, market = 19500, pavilion = 13700;
constexpr int stays = 1800;  // seconds a day in the tomb, and of rest
constexpr int page = 250300060;
const News beaten{655};

int placeOf(int scene) { return scene / 100 * 100; }
bool isOpen(int place) {
  Hours hours = Hours::scene(place);
  return hours.spans.empty() || hours.now() >= 0;
}

// How long it was somewhere today.
Value today(Character& me, const char* what) {
  int day = DateUtil::getSevertTime();
  if (me.data[what]["day"].i() != day) me.data.set(what, Value::object({{"day", day}, {"seconds", 0}}));
  return me.data[what];
}

}  // namespace

const Rules placeRules([](Realm& realm, const Ref<Crowd>& crowd) {
  auto leave = [crowd](Guest& guest, int scene) {
    int out = Definitions::getScene(scene).exits[0]["id"].i();
    if (out) crowd->send(guest, out, Ground::entry(scene, out));
  };

  // From one cell to the next only past whoever sits there.
  crowd->bars.push_back([=, &realm](Guest& guest, int scene) {
    Character me(realm, guest);
    int from = me.data["scene"].i(), place = placeOf(scene);
    bool inside = placeOf(from) == prison;
    int prisoner = Definitions::getscene_elite(from)["id"][0].i();
    if (place == prison &&
        (inside ? scene != from + 1 || !crowd->wilds.awayFor(prisoner, from) : scene != prison))
      return int(Refusal::notDone);
    if (!isOpen(place)) return int(Refusal::notDone);
    return scene == tomb && today(me, "tomb")["seconds"].i() >= stays ? int(Refusal::spentToday) : 0;
  });
  crowd->stays = [&realm](Guest& guest, int scene) {
    Character me(realm, guest);
    return scene == tomb       ? stays - today(me, "tomb")["seconds"].i()
           : scene == pavilion ? stays - today(me, "rested")["seconds"].i()
                               : 0;
  };

  crowd->entered.push_back([&realm](Guest& guest) {
    Character me(realm, guest);
    if (today(me, "tomb")["seconds"].i() >= stays) guest.push(800320, 1, tomb, 0);
  });

  // Whoever is there when the time is over is shown the way out.
  constexpr int second = 1000;
  Loop::timer.doLoop(second, on(&realm, [=, &realm] {
                       for (const Ref<Guest>& guest : realm.players()) {
                         Character me(realm, *guest);
                         int scene = me.data["scene"].i(), place = placeOf(scene);
                         if ((place == prison || place == contest || place == market) && !isOpen(place))
                           leave(*guest, scene);
                         if (scene == tomb) {
                           Value spent = today(me, "tomb");
                           spent.set("seconds", spent["seconds"].i() + 1);
                           me.data.set("left", stays - spent["seconds"].i());
                           if (spent["seconds"].i() >= stays) {
                             guest->push(800320, 1, tomb, 0);
                             leave(*guest, scene);
                           }
                         }
                         if (scene == pavilion) {
                           constexpr int minute = 60;
                           Value rested = today(me, "rested");
                           int seconds = rested["seconds"].i() + 1, level = me.data["lvl"].i();
                           rested.set("seconds", seconds);
                           if (seconds % minute == 0)
                             me.learn(Definitions::getTitleProperty(level)["exp"].i() / minute *
                                      (rested["twice"].b() ? 2 : 1));
                           if (seconds >= stays) leave(*guest, scene);
                         }
                       }
                     }));
  realm.on(100631, [=, &realm](Guest& guest, SimpleMsg& m) {
    Character me(realm, guest);
    bool twice = m.readInt();
    Value rested = today(me, "rested");
    if (me.data["lvl"].i() < Definitions::getScene(pavilion).lvl) return guest.refuse(m, Refusal::lowLevel);
    if (rested["seconds"].i() >= stays || me.data.has("room")) return guest.refuse(m, Refusal::spentToday);
    int price = Definitions::getPaodian(pavilion)["price"].i();
    if (twice && !rested["twice"].b() && !me.pay("yb", price)) return guest.refuse(m, Refusal::noIngots);
    if (twice) rested.set("twice", true);
    guest.reply(m, stays - rested["seconds"].i());
    crowd->send(guest, pavilion, Ground::entry(Definitions::getScene(pavilion).exits[0]["id"].i(), pavilion));
  });

  // A prisoner's place is worth something once a day.
  realm.count([&realm](Guest& guest, std::string_view deed, int what) {
    if (deed != "kill") return;
    Character me(realm, guest);
    int scene = me.data["scene"].i();
    const Value& prize = Definitions::getSWY(scene);
    bool chief = Definitions::getscene_elite(scene)["id"][0].i() == what;
    if (chief && !prize.none()) {
      Value had = today(me, "cells");
      if (!had[scene].b()) me.award(prize["award_item"], prize["award_num"]);
      had.set(std::to_string(scene), true);
    }
    if (chief && scene == contest) realm.notice(0, beaten);
  });

  // What the tomb leaves in half an hour, without going there.
  realm.on(100457, [&realm](Guest& guest, SimpleMsg& m) {
    constexpr int scraps = 7;
    Character me(realm, guest);
    Value spent = today(me, "tomb");
    if (spent["seconds"].i() >= stays) return guest.refuse(m, Refusal::spentToday);
    if (!me.hasRoom(page, scraps)) return guest.refuse(m, Refusal::full);
    spent.set("seconds", stays);
    realm.changed();
    guest.reply(m);
    me.give(page, scraps, Character::got);
  });
});
