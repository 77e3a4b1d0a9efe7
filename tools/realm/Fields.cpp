// Scenes in which sides fight: who stands where, and who may strike whom.
#include <algorithm>

#include "data/table/Tables.h"
#include "realm/Character.h"
#include "realm/Crowd.h"
#include "realm/Ground.h"

Crowd::Field* Crowd::fieldOf(const Somebody& one) {
  auto room = rooms_.find(one.room);
  return one.room && room != rooms_.end() ? room->second.field.get() : nullptr;
}

int Crowd::sideOf(const Field& field, const Somebody& one) {
  auto found = field.sides.find(one.master ? one.master : one.role["id"].l());
  return found == field.sides.end() ? 0 : found->second;
}

bool Crowd::mayHurt(const Somebody& by, const Somebody& one) {
  Field* field = fieldOf(one);
  if (!field) return true;
  auto whose = [](const Somebody& who) { return who.master ? who.master : who.role["id"].l(); };
  int side = sideOf(*field, by);
  return field->fights && whose(by) != whose(one) && !field->safe.contains(whose(by)) &&
         !field->safe.contains(one.role["id"].l()) && (!side || side != sideOf(*field, one));
}

void Crowd::open(const Ref<Field>& field) {
  field->room = ++lastId_;
  rooms_[field->room].field = field;
}

void Crowd::join(Guest& guest, Field& field, int side) {
  field.sides[Character(realm_, guest).data["id"].l()] = side;
  take(guest, field.room, field.scene, field.door(side));
}

// Whose level is nearest.
Value Crowd::hire(Field& field, int side, int level) {
  Somebody* best = nullptr;
  auto apart = [level](const Somebody& one) { return std::abs(one.role["lvl"].i() - level); };
  for (Somebody& one : all_)
    if (one.role["kind"].s() == "person" && !one.master && !one.room && !one.died &&
        (!best || apart(one) < apart(*best)))
      best = &one;
  if (!best) return {};
  best->room = field.room;
  best->foe = best->rests = 0;
  best->role.set("scene", field.scene);
  field.sides[best->role["id"].l()] = side;
  comesBack(*best, field);
  return best->role;
}

// Beside the others at the door of its side, as healthy as ever.
void Crowd::comesBack(Somebody& one, const Field& field) {
  Point door = field.door(sideOf(field, one));
  one.died = one.foe = 0;
  one.role.erase("hp");
  Point cell = Ground::nearest(field.scene, {door.x + random(0, 4) - 2, door.y + random(0, 4) - 2});
  one.role.set("x", int(cell.x));
  one.role.set("y", int(cell.y));
}

int64_t Crowd::stand(Field& field, int side, int model, Point cell) {
  Somebody& one = add("beast", model, field.scene, {cell.x, cell.y, 1, 1});
  one.speed = 0;
  one.room = field.room;
  int64_t id = one.role["id"].l();
  field.sides[id] = side;
  return id;
}

// The nearest foe is struck, wherever he is.
Value Crowd::bring(Field& field, int model, Point cell, int life) {
  Somebody& one = add("beast", model, field.scene, {cell.x, cell.y, 1, 1});
  one.room = field.room;
  one.role.set("life", life);
  return one.role;
}

void Crowd::battles(Somebody& one, Field& field) {
  if (!field.fights) return;
  Somebody* nearest = nullptr;
  auto far = [&one](const Somebody& other) { return distance(other.role, one.role); };
  for (Somebody& other : all_)
    if (other.room == one.room && !other.died &&
        (other.role.has("faction") || !other.speed || other.role["kind"].s() == "beast") &&
        mayHurt(one, other) && (!nearest || far(other) < far(*nearest)))
      nearest = &other;
  if (!nearest) return;
  one.foe = nearest->role["id"].l();
  defend(one, *nearest);
}

std::vector<Ref<Guest>> Crowd::playersIn(const Field& field) {
  std::vector<Ref<Guest>> all;
  for (const Somebody& one : all_)
    if (one.guest && one.room == field.room) all.push_back(one.guest.get());
  return all;
}

void Crowd::send(Field& field, const SimpleCmd& message) {
  for (const Ref<Guest>& guest : playersIn(field)) guest->send(message);
}

void Crowd::close(Field& field) {
  for (const Ref<Guest>& guest : playersIn(field)) goBack(*guest);
  int64_t room = std::exchange(field.room, 0);
  for (Somebody& one : all_)
    if (one.room == room && one.role["kind"].s() == "person") {
      one.died = one.foe = one.room = 0;
      one.role.erase("hp");
      one.role.set("scene", one.homeScene);
      place(one);
    }
  std::erase_if(all_, [room](const Somebody& one) { return one.room == room && !one.guest; });
  rooms_.erase(room);
}
