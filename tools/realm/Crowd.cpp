#include "Crowd.h"

#include <algorithm>

#include "Realm.h"
#include "base/Clock.h"
#include "base/Loop.h"

namespace {

constexpr int tickTime = 100, speedUnit = 66'000;  // milliseconds; of a step, by the speed
constexpr int lies = 3500;                         // milliseconds that the dead are seen
constexpr int comesAt = 13, goesAt = 14;           // cells

Int64 idOf(const Value& role) { return {uint32_t(role["id"].l()), uint32_t(role["id"].l() >> 32)}; }

SimpleCmd arrival(const Value& role) {
  int level = role["lvl"].i(), health = Character::healthOf(role);
  bool monster = role.has("model");
  SimpleCmd who(monster ? 800003 : 800001);
  who.write(idOf(role));
  if (monster) {
    who.write(role["model"].i()).write(role.has("hp") ? role["hp"].i() : health).write(health);
    who.write(Int64()).write("").write("");  // nobody has killed it, it has no name of its own
    return who.writeShort(role["x"].i()).writeShort(role["y"].i()).write(5);
  }
  who.write(role["faction"].i()).write("s1." + role["name"].s()).write(level).write(role["gender"].i());
  for (int value : {0, health, health, 0, 0, 0, 0, 0})
    who.write(value);  // title, mana, inner power, whom it fights
  Character::writeWorn(who, role);
  for (int value : {0, 0, 0, 0, 250}) who.write(value);  // soul bead, rings, treasure; its speed
  who.writeShort(role["x"].i()).writeShort(role["y"].i()).write(5);
  who.write(0).write(Int64());                // no stall, no guild
  for (int i = 0; i < 11; ++i) who.write(0);  // team, crime, titles, privileges
  return who;
}

bool near(const Value& a, const Value& b, int cells) {
  return a["scene"] == b["scene"] && std::abs(a["x"].i() - b["x"].i()) < cells &&
         std::abs(a["y"].i() - b["y"].i()) < cells;
}

}  // namespace

Crowd::Crowd(Realm& realm) : realm_(realm) {
  constexpr int fox = 500500001, valley = 10200;
  int64_t id = 900000;
  auto add = [&](int scene, Rect home, int speed, Value role) {
    role.set("id", ++id);
    role.set("scene", scene);
    all_.push_back({role, speed, {}, {}, home});
    place(all_.back());
  };
  auto person = [](const char* name, int faction, int gender, int level) {
    Value worn = Value::list();  // the first things of the calling
    for (int part : {1, 2})
      worn.push(Value::object(
          {{"seq", SequenceUtil::getBodySeq(part)},
           {"cid", 102'000'000 + part * 100'000 + 1000 + faction * 100 + (part == 2 ? gender : 1)}}));
    return Value::object(
        {{"name", name}, {"faction", faction}, {"gender", gender}, {"lvl", level}, {"items", worn}});
  };
  const Rect market{29, 17, 6, 7}, quay{27, 28, 10, 3}, clearing{24, 21, 11, 6}, meadow{33, 8, 20, 7};
  add(Realm::firstScene, market, 250, person("玄微子", 3, 1, 41));
  add(Realm::firstScene, quay, 250, person("云浅雪", 2, 2, 42));
  add(valley, clearing, 250, person("燕听松", 1, 1, 39));
  for (int i = 0; i < 9; ++i)
    add(valley, i < 4 ? clearing : meadow, 120, Value::object({{"model", fox}, {"lvl", 5}}));
  Loop::timer.doLoop(tickTime, on<&Crowd::tick>(this));
}

void Crowd::enter(Guest& guest) {
  leave(guest);
  Value role = Character(realm_, guest).data;
  role.erase("hp");  // its client believes it whole
  all_.push_back({role, 250, &guest});
  look(all_.back());
}

void Crowd::leave(Guest& guest) {
  std::erase_if(all_, [&](const Somebody& one) { return one.guest == &guest; });
}

void Crowd::tellOf(Guest& guest, int64_t id) {
  for (const Somebody& one : all_)
    if (one.role["id"].l() == id) guest.send(arrival(one.role));
}

void Crowd::tick() {
  std::erase_if(all_,
                [](const Somebody& one) { return one.home == Rect() && !(one.guest && one.guest->here()); });
  if (std::ranges::none_of(all_, [](const Somebody& one) { return bool(one.guest); })) return;
  for (Somebody& one : all_)
    if (one.guest)
      look(one), heal(one);
    else if (one.died)
      rise(one);
    else if (Clock::now() >= one.rests) {
      Somebody* foe = one.foe ? find(one.foe) : nullptr;
      if (foe && near(one.role, foe->role, 8))
        defend(one, *foe);
      else
        one.foe = 0, stroll(one);
    }
}

void Crowd::look(Somebody& player) {
  std::set<int64_t> before = std::exchange(player.sees, {});
  for (const Somebody& one : all_) {
    int64_t id = one.role["id"].l();
    bool known = before.contains(id);
    bool gone = one.died && Clock::now() > one.died + lies;
    if (&one == &player || gone || !near(one.role, player.role, known ? goesAt : comesAt)) continue;
    if (!known) player.guest->send(arrival(one.role));
    player.sees.insert(id);
    before.erase(id);
  }
  for (int64_t id : before) player.guest->push(800006, Int64{uint32_t(id), uint32_t(id >> 32)});
}

// The dead come back somewhere else.
void Crowd::rise(Somebody& one) {
  constexpr int away = 9000;
  if (Clock::now() < one.died + away) return;
  one.died = one.foe = 0;
  one.role.erase("hp");
  place(one);
}

void Crowd::place(Somebody& one) {
  one.role.set("x", int(one.home.x) + int(chance_() % int(one.home.width)));
  one.role.set("y", int(one.home.y) + int(chance_() % int(one.home.height)));
}

// A few cells in one direction, then a rest.
void Crowd::stroll(Somebody& one) {
  int dx = int(chance_() % 3) - 1, dy = int(chance_() % 3) - 1;
  std::vector<Point> cells;
  Point cell{one.role["x"].d(), one.role["y"].d()};
  for (int left = 2 + int(chance_() % 4); (dx || dy) && left > 0; --left) {
    cell = {cell.x + dx, cell.y + dy};
    if (!one.home.contains(cell)) break;
    cells.push_back(cell);
  }
  one.rests = Clock::now() + int(cells.size()) * speedUnit / one.speed + int(chance_() % 3000);
  if (!cells.empty()) walk(one, cells);
}

void Crowd::walk(Guest& guest, const std::vector<Point>& cells) {
  for (Somebody& one : all_)
    if (one.guest == &guest) return walk(one, cells);
}

void Crowd::walk(Somebody& one, const std::vector<Point>& cells) {
  constexpr int runs = 2;
  one.role.set("x", int(cells.back().x));
  one.role.set("y", int(cells.back().y));
  SimpleCmd way(800005);
  way.write(idOf(one.role)).write(one.speed).write(runs).write(int(cells.size()));
  for (Point cell : cells) way.writeShort(int(cell.x)).writeShort(int(cell.y));
  tell(one.role["id"].l(), way);
}

void Crowd::tell(int64_t about, const SimpleCmd& message) {
  for (const Somebody& one : all_)
    if (one.guest && (one.sees.contains(about) || one.role["id"].l() == about)) one.guest->send(message);
}

Crowd::Somebody* Crowd::find(int64_t id) {
  auto found = std::ranges::find_if(all_, [id](const Somebody& one) { return one.role["id"].l() == id; });
  return found == all_.end() ? nullptr : &*found;
}

// Fights

namespace {
SimpleCmd blow(const Value& by, const Value& at, int skill, int dir) {
  SimpleCmd blow(800307);
  blow.write(idOf(by)).write(skill).write(0);
  blow.writeShort(at["x"].i())
      .writeShort(at["y"].i())
      .writeShort(by["x"].i() * 60 + 30)
      .writeShort(by["y"].i() * 40 + 20);
  return blow.write(dir).write(0).write(1).write(idOf(at));
}
int directionOf(const Value& from, const Value& to) {
  constexpr int directions[3][3] = {{8, 1, 2}, {7, 2, 3}, {6, 5, 4}};
  auto sign = [](int from, int to) { return (to > from) - (to < from) + 1; };
  return directions[sign(from["y"].i(), to["y"].i())][sign(from["x"].i(), to["x"].i())];
}
}  // namespace

void Crowd::strike(Guest& guest, SimpleMsg& m, bool hits) {
  int skill = m.readInt();
  m.readInt();                                // how it is strengthened
  for (int i = 0; i < 6; ++i) m.readShort();  // places
  int dir = m.readInt();
  for (int left = m.readCount(8); left > 0; --left) {
    Somebody* target = find(int64_t(m.readInt64().value()));
    auto me = std::ranges::find_if(all_, [&](const Somebody& one) { return one.guest == &guest; });
    if (!target || me == all_.end() || target->guest || target->died) continue;
    if (hits)
      wound(*target, *me, 120 + int(chance_() % 160) + me->role["lvl"].i() * 10);
    else
      for (const Somebody& one : all_)
        if (one.guest && one.guest != &guest && one.sees.contains(me->role["id"].l()))
          one.guest->send(blow(me->role, target->role, skill, dir));
  }
}

void Crowd::wound(Somebody& one, Somebody& by, int amount) {
  constexpr int health = 1, plain = 1, critical = 2;
  bool lucky = chance_() % 6 == 0;
  if (lucky) amount *= 2;
  int whole = Character::healthOf(one.role), left = one.role.has("hp") ? one.role["hp"].i() : whole;
  left = std::max(left - amount, one.guest ? whole / 5 : 0);  // nobody dies of a fox
  one.role.set("hp", left);
  Int64 attacker = idOf(by.role);
  SimpleCmd change(800309);
  change.write(idOf(one.role))
      .write(health)
      .write(amount)
      .write(0)
      .write(left)
      .write(lucky ? critical : plain);
  tell(one.role["id"].l(), change.write(int(attacker.low)).write(int(attacker.high)));
  if (one.guest) return;
  one.foe = by.role["id"].l();
  one.rests = std::max(one.rests, Clock::now() + 700);
  if (left) return;
  one.died = Clock::now();
  int kills = by.role["kills"].i() + 1;
  by.role.set("kills", kills);
  if (!by.guest) return;
  int level = by.role["lvl"].i();
  Character killer(realm_, *by.guest);
  if (kills % 3 == 0) killer.setLevel(level + 1);
  killer.learn(30 * level * level);
}

void Crowd::heal(Somebody& player) {
  constexpr int health = 1, quietly = 0, pause = 2000;
  int whole = Character::healthOf(player.role), left = player.role["hp"].i();
  if (!player.role.has("hp") || Clock::now() < player.rests) return;
  player.rests = Clock::now() + pause;
  int more = std::min(whole / 25, whole - left);
  if (left + more == whole)
    player.role.erase("hp");
  else
    player.role.set("hp", left + more);
  SimpleCmd change(800309);
  change.write(idOf(player.role)).write(health).write(-more).write(0).write(left + more).write(quietly);
  tell(player.role["id"].l(), change.write(0).write(0));
}

void Crowd::defend(Somebody& beast, Somebody& foe) {
  constexpr int bite = 491000001, pause = 1600;
  int dx = foe.role["x"].i() - beast.role["x"].i(), dy = foe.role["y"].i() - beast.role["y"].i();
  if (std::max(std::abs(dx), std::abs(dy)) > 1) {
    auto step = [](int way) { return (way > 0) - (way < 0); };
    walk(beast, {{beast.role["x"].d() + step(dx), beast.role["y"].d() + step(dy)}});
    beast.rests = Clock::now() + speedUnit / beast.speed;
    return;
  }
  tell(beast.role["id"].l(), blow(beast.role, foe.role, bite, directionOf(beast.role, foe.role)));
  wound(foe, beast, 15 + int(chance_() % 20));
  beast.rests = Clock::now() + pause;
}
