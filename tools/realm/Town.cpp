#include "Town.h"

#include <algorithm>

#include "Realm.h"
#include "base/Clock.h"
#include "base/Loop.h"

namespace {

constexpr int tickTime = 100, speedUnit = 66'000;  // milliseconds; of a step, by the speed
constexpr int runs = 2;

Int64 idOf(const Value& role) { return {uint32_t(role["id"].l()), uint32_t(role["id"].l() >> 32)}; }

SimpleCmd arrival(const Value& role) {
  int level = role["lvl"].i(), health = Character::healthOf(level);
  bool monster = role.has("model");
  SimpleCmd who(monster ? 800003 : 800001);
  who.write(idOf(role));
  if (monster) {
    who.write(role["model"].i()).write(health).write(health * 3 / 2);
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

SimpleCmd way(const Value& role, int speed, const std::vector<Point>& cells) {
  SimpleCmd way(800005);
  way.write(idOf(role)).write(speed).write(runs).write(int(cells.size()));
  for (Point cell : cells) way.writeShort(int(cell.x)).writeShort(int(cell.y));
  return way;
}

Value role(int64_t id, const char* name, int faction, int gender, int level) {
  return Value::object(
      {{"id", id}, {"name", name}, {"faction", faction}, {"gender", gender}, {"lvl", level}});
}

}  // namespace

Town::Town(Realm& realm) : realm_(realm) {
  constexpr int fox = 500500001;
  const Rect market{29, 17, 6, 7}, quay{27, 28, 10, 3};
  strollers_ = {{role(900001, "玄微子", 3, 1, 41), market, 250, 0},
                {role(900002, "云浅雪", 2, 2, 42), quay, 250, 0}};
  for (int i = 0; i < 3; ++i) {
    Value beast = Value::object({{"id", 900010 + i}, {"model", fox}, {"lvl", 5}});
    strollers_.push_back({beast, quay, 120, 0});
  }
  for (Stroller& stroller : strollers_) {
    stroller.role.set("x", stroller.home.x + double(chance_() % int(stroller.home.width)));
    stroller.role.set("y", stroller.home.y + double(chance_() % int(stroller.home.height)));
  }
  Loop::timer.doLoop(tickTime, on<&Town::tick>(this));
}

void Town::enter(Guest& guest) {
  Value role = Character(realm_, guest).data;
  if (role["scene"].i() != Realm::firstScene) return;
  std::erase_if(visitors_, [&](const Visitor& other) { return other.guest == &guest; });
  for (const Stroller& stroller : strollers_) guest.send(arrival(stroller.role));
  for (const Visitor& other : visitors_) guest.send(arrival(other.role));
  tell(arrival(role));
  visitors_.push_back({&guest, role});
}

void Town::walk(Guest& guest, const std::vector<Point>& cells) {
  for (const Visitor& visitor : visitors_)
    if (visitor.guest == &guest) return tell(way(visitor.role, 250, cells), &guest);
}

void Town::tick() {
  for (size_t i = visitors_.size(); i-- > 0;) {
    if (visitors_[i].guest && visitors_[i].guest->here()) continue;
    Int64 id = idOf(visitors_[i].role);
    visitors_.erase(visitors_.begin() + long(i));
    tell(SimpleCmd(800006).write(id));
  }
  if (visitors_.empty()) return;
  for (Stroller& stroller : strollers_)
    if (Clock::now() >= stroller.rests) stroll(stroller);
}

// A few cells in one direction, then a rest.
void Town::stroll(Stroller& stroller) {
  int dx = int(chance_() % 3) - 1, dy = int(chance_() % 3) - 1;
  std::vector<Point> cells;
  Point cell{stroller.role["x"].d(), stroller.role["y"].d()};
  for (int left = 2 + int(chance_() % 4); (dx || dy) && left > 0; --left) {
    cell = {cell.x + dx, cell.y + dy};
    if (!stroller.home.contains(cell)) break;
    cells.push_back(cell);
  }
  stroller.rests = Clock::now() + int(cells.size()) * speedUnit / stroller.speed + int(chance_() % 3000);
  if (cells.empty()) return;
  stroller.role.set("x", cells.back().x);
  stroller.role.set("y", cells.back().y);
  tell(way(stroller.role, stroller.speed, cells));
}

void Town::tell(const SimpleCmd& message, const Guest* but) {
  for (const Visitor& visitor : visitors_)
    if (visitor.guest && visitor.guest != but) visitor.guest->send(message);
}
