// What the places themselves do to people.
#include <cstdlib>

#include "data/table/Tables.h"
#include "realm/Crowd.h"
#include "realm/Requests.h"

namespace {

// How much of his health comes back in a second where he stands: by a fire some of a hundred parts.
int warmth(const Value& role) {
  const Value& people = Definitions::getScene(role["scene"].i()).npc;
  for (auto [id, fire] : Definitions::getToast().items()) {
    const Value& place = people[id];
    auto away = [&](const char* cell, const char* own) { return std::abs(place[cell].i() - role[own].i()); };
    if (!place.none() && std::max(away("posX", "x"), away("posY", "y")) <= fire["max_range"].i())
      return fire["effect_val"].i();
  }
  return 0;
}

const Rules fireRules([](Realm&, const Ref<Crowd>& crowd) {
  crowd->seconds.push_back([crowd](Guest& guest) {
    Somebody* me = crowd->find(guest);
    if (!me || me->died || !me->role.has("hp")) return;  // he is well
    if (int part = warmth(me->role))
      crowd->fights.wound(*me, *me, -me->health() * part / 100, Fights::quietly);
  });
});

}  // namespace
