#include <algorithm>

#include "data/table/Tables.h"
#include "realm/Crowd.h"
#include "realm/Realm.h"

// The strongest of each calling, where there are statues of them.
static void tellFirsts(Guest& guest, Crowd& crowd, int scene) {
  constexpr int statue = 501;
  auto isStatue = [](const Value& npc) { return Definitions::getRobot(npc["srcId"].i()).type == statue; };
  if (std::ranges::none_of(Definitions::getScene(scene).npc, isStatue)) return;
  Value first[3];
  crowd.person([&](const Value& role) {
    Value& best = first[std::clamp(role["faction"].i(), 1, 3) - 1];
    if (best.none() || Character::power(role) > Character::power(best)) best = role;
    return false;
  });
  SimpleCmd push(800909);
  for (const Value& role : first)
    push.write(Int64{uint32_t(role["id"].l())}).write(role["name"].s()).write(role["gender"].i());
  guest.send(push);
}

const Rules statueRules([](Realm& realm, const Ref<Crowd>& crowd) {
  crowd->entered.push_back([&realm, crowd = crowd.get()](Guest& guest) {
    tellFirsts(guest, *crowd, Character(realm, guest).data["scene"].i());
  });
});
