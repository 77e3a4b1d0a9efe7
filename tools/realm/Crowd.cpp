#include "Crowd.h"

#include <algorithm>

#include "Realm.h"
#include "base/Clock.h"
#include "base/Loop.h"

namespace {

constexpr int tickTime = 100, speedUnit = 66'000;  // milliseconds; of a step, by the speed
constexpr int comesAt = 13, goesAt = 14;           // cells

Int64 idOf(const Value& role) { return {uint32_t(role["id"].l()), uint32_t(role["id"].l() >> 32)}; }

SimpleCmd arrival(const Value& role) {
  int level = role["lvl"].i(), health = Character::healthOf(level);
  bool monster = role.has("model");
  SimpleCmd who(monster ? 800003 : 800001);
  who.write(idOf(role));
  if (monster) {
    who.write(role["model"].i()).write(health).write(health);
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
    role.set("x", home.x + double(chance_() % int(home.width)));
    role.set("y", home.y + double(chance_() % int(home.height)));
    all_.push_back({role, speed, {}, {}, home});
  };
  auto person = [](const char* name, int faction, int gender, int level) {
    return Value::object({{"name", name}, {"faction", faction}, {"gender", gender}, {"lvl", level}});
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
  all_.push_back({Character(realm_, guest).data, 250, &guest});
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
      look(one);
    else if (Clock::now() >= one.rests)
      stroll(one);
}

void Crowd::look(Somebody& player) {
  std::set<int64_t> before = std::exchange(player.sees, {});
  for (const Somebody& one : all_) {
    int64_t id = one.role["id"].l();
    bool known = before.contains(id);
    if (&one == &player || !near(one.role, player.role, known ? goesAt : comesAt)) continue;
    if (!known) player.guest->send(arrival(one.role));
    player.sees.insert(id);
    before.erase(id);
  }
  for (int64_t id : before) player.guest->push(800006, Int64{uint32_t(id), uint32_t(id >> 32)});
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
  for (const Somebody& other : all_)
    if (other.guest && other.sees.contains(one.role["id"].l())) other.guest->send(way);
}
