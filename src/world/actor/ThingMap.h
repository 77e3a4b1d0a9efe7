#pragma once
#include <string>
#include <unordered_map>
#include <vector>

#include "world/actor/Thing.h"

// All actors of the scene by their ids, see Thing::id(), and the players by name.
class ThingMap {
 public:
  Thing* get(const std::string& id) const;  // null when there is none
  Thing* getByName(const std::string& nickname) const;
  void add(const Ref<Thing>& thing);  // in place of one with the same id
  void remove(const Thing& thing);
  void rename(const Thing& player, std::string nickname);

  const std::vector<Ref<Thing>>& all() const { return all_; }  // in order of arrival
  std::vector<Ref<Thing>> getListByKind(int kind) const;

 private:
  std::vector<Ref<Thing>> all_;
  std::unordered_map<std::string, Weak<Thing>> idDic_;
  std::unordered_map<std::string, Weak<Thing>> names_;
};
