#include "realm/Fighters.h"

#include <algorithm>

#include "base/Clock.h"
#include "data/StateUtil.h"
#include "data/table/SkillConst.h"
#include "data/table/Tables.h"
#include "realm/Crowd.h"
#include "realm/Ground.h"

namespace {
constexpr int second = 1000, strikesEvery = 1600;  // milliseconds
}

Fighters::Fighters(Crowd& crowd) : crowd_(crowd), fights_(crowd.fights) {}

void Fighters::summon(Somebody& me, int model, int percent) {
  int64_t id = me.id();
  std::vector<int64_t> before;
  for (const Somebody& one : crowd_.all)
    if (one.master == id && one.kind() == Somebody::pet) before.push_back(one.id());
  for (int64_t pet : before) crowd_.dismiss(pet);
  Somebody& pet =
      crowd_.add(Somebody::pet, model, me.scene(), {me.role["x"].d() + 1, me.role["y"].d(), 1, 1});
  pet.speed = 250;
  pet.master = id;
  pet.room = me.room;
  pet.percent = percent;
  pet.role.set("ownerName", me.role["name"]);
  pet.role.set("lvl", me.role["lvl"]);
}

void Fighters::burn(Somebody& me, Point middle, int percent, int seconds) {
  for (int x = -1; x <= 1; ++x)
    for (int y = -1; y <= 1; ++y) {
      Point cell{middle.x + x, middle.y + y};
      if (!Ground::free(me.scene(), cell)) continue;
      Somebody& fire = crowd_.add(Somebody::fire, 0, me.scene(), {cell.x, cell.y, 1, 1});
      fire.master = me.id();
      fire.room = me.room;
      fire.percent = percent;
      fire.rests = Clock::now() + seconds * second;
    }
}

void Fighters::burns(Somebody& fire) {
  Somebody* by = crowd_.find(fire.master);
  if (!by || Clock::now() < fire.next) return;
  fire.next = Clock::now() + second;
  for (Somebody& one : crowd_.all)
    if ((one.kind() == Somebody::beast || crowd_.rooms.fieldOf(one)) && !one.died && one.room == fire.room &&
        one.role["scene"] == fire.role["scene"] && !distance(one.role, fire.role) &&
        crowd_.rooms.mayHurt(*by, one))
      fights_.wound(one, *by, fights_.strength(*by) * fire.percent / 100, Fights::plain);
}

// Lamps are what their models say: one strikes a single thief, one burns, one strikes all around it, and one
// makes them slow.
void Fighters::shines(Somebody& lamp) {
  enum { candle = 1, oil, turning, ever };
  constexpr int reach = 6, near = 4, models = 500600100;
  if (Clock::now() < lamp.rests) return;
  int kind = (lamp.model() - models) / 10, range = kind == turning ? near : reach;
  std::vector<int64_t> found;
  for (const Somebody& one : crowd_.all)
    if (one.room == lamp.room && one.kind() == Somebody::beast && !one.died &&
        distance(one.role, lamp.role) <= range)
      found.push_back(one.id());
  if (found.empty()) return;
  if (kind != turning) found.resize(1);
  lamp.rests = Clock::now() + strikesEvery;
  Value first = crowd_.find(found[0])->role;
  Point cell{first["x"].d(), first["y"].d()};
  int skill = kind == candle ? SkillConst::HUOFU : SkillConst::LEIDIAN;
  crowd_.tell(lamp.id(), Fights::blow(lamp, {skill, 0, cell, Fights::direction(lamp.role, first), found}));
  for (int64_t id : found) {
    Somebody& one = *crowd_.find(id);
    int amount = fights_.strength(lamp);
    if (kind == ever) fights_.give(one, StateUtil::JIANSU, 3, 0, lamp.id());
    if (kind == oil) fights_.give(one, StateUtil::DU, 4, amount / 4, lamp.id());
    fights_.wound(one, lamp, kind == candle ? amount * 3 / 2 : amount, Fights::plain);
  }
}

// Goes after its foe and strikes. A pet's is its master's.
void Fighters::defend(Somebody& one, Somebody& foe) {
  constexpr int bite = 491000001;
  constexpr int ofClass[] = {bite, SkillConst::BASIC_SKILL, SkillConst::LEIDIAN, SkillConst::HUOFU};
  int skill = ofClass[std::clamp(one.role["faction"].i(), 0, 3)];
  int dx = foe.role["x"].i() - one.role["x"].i(), dy = foe.role["y"].i() - one.role["y"].i();
  int scene = one.scene();
  if (distance(one.role, foe.role) > std::max(Definitions::getSkill(skill).limit["distance"].i(), 1)) {
    // Straight on, else past what stands in the way.
    int x = std::clamp(dx, -1, 1), y = std::clamp(dy, -1, 1), aside = crowd_.random(0, 1) * 2 - 1;
    for (Point way : {Point(x, y), Point(x, 0), Point(0, y), Point(x ? x : aside, y ? y : aside)}) {
      Point cell{one.role["x"].d() + way.x, one.role["y"].d() + way.y};
      if ((!way.x && !way.y) || !Ground::free(scene, cell)) continue;
      crowd_.walk(one, {cell});
      break;
    }
    one.rests = Clock::now() + one.stepTime();
    return;
  }
  // Behind a beast as high as a house nobody is seen: it goes round to the far side.
  if (one.master == 0 && Definitions::getRobot(one.model()).boss && dy <= 0)
    if (Point round{one.role["x"].d() + (dx ? 0 : 1), one.role["y"].d() - 1}; Ground::free(scene, round)) {
      crowd_.walk(one, {round});
      one.rests = Clock::now() + one.stepTime();
      return;
    }
  // Of those who stand in one place only one is seen.
  auto taken = [&](Point cell) {
    return std::ranges::any_of(crowd_.all, [&](const Somebody& other) {
      return &other != &one && !other.died && other.scene() == scene && other.room == one.room &&
             other.cell() == cell;
    });
  };
  if (taken(one.cell()))
    for (Point side : {Point{1, 0}, Point{-1, 0}, Point{0, 1}, Point{0, -1}, Point{1, 1}, Point{-1, -1}}) {
      Point aside{one.role["x"].d() + side.x, one.role["y"].d() + side.y};
      if (!Ground::free(scene, aside) || taken(aside)) continue;
      crowd_.walk(one, {aside});
      break;
    }
  Point cell = foe.cell();
  crowd_.tell(one.id(),
              Fights::blow(one, {skill, 0, cell, Fights::direction(one.role, foe.role), {foe.id()}}));
  one.rests = Clock::now() + strikesEvery;
  fights_.attack(one, foe, 100, one.role["faction"].i() > 1);
}
