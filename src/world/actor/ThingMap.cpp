#include "world/actor/ThingMap.h"

namespace {
template <class Map, class Key>
Thing* find(const Map& map, const Key& key) {
  auto found = map.find(key);
  return found == map.end() ? nullptr : found->second.get();
}
}  // namespace

Thing* ThingMap::get(const std::string& id) const { return find(idDic_, id); }
Thing* ThingMap::getByName(const std::string& nickname) const { return find(names_, nickname); }

void ThingMap::add(const Ref<Thing>& thing) {
  if (Thing* before = get(thing->id())) remove(*before);
  all_.push_back(thing);
  idDic_[thing->id()] = thing.get();
  if (thing->kind().player) names_[thing->data->nickname()] = thing.get();
}

void ThingMap::rename(const Thing& thing, std::string nickname) {
  Ref<Thing> same = get(thing.id());
  if (same == &thing) names_.erase(thing.data->nickname());
  thing.data->setNickname(std::move(nickname));
  if (same == &thing) names_[thing.data->nickname()] = same.get();
}

void ThingMap::remove(const Thing& thing) {
  if (getByName(thing.data->nickname()) == &thing) names_.erase(thing.data->nickname());
  idDic_.erase(thing.id());
  std::erase(all_, &thing);
}

std::vector<Ref<Thing>> ThingMap::getListByKind(int kind) const {
  std::vector<Ref<Thing>> things;
  for (const Ref<Thing>& thing : all_)
    if (thing->data->kind == kind) things.push_back(thing);
  return things;
}
