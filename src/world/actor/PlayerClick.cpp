#include "world/actor/PlayerClick.h"

#include "data/record/UsData.h"
#include "data/table/AnKind.h"
#include "data/table/SkillConst.h"
#include "game/UIopenManager.h"
#include "game/UserData.h"
#include "people/OtherPlayer.h"
#include "world/actor/Player.h"
#include "world/fight/FightConfig.h"
#include "world/fight/FightControl.h"
#include "world/fight/FightRules.h"

void PlayerClick::clickThing(const Ref<Thing>& thing) {
  bool chosen = thing->data->id == FightConfig::selectID();
  FightConfig::select(thing->data->id);
  if (chosen || thing->kind().friendly) actOn(thing);
}

void PlayerClick::actOn(const Ref<Thing>& thing) {
  const ThingData& data = *thing->data;
  if (auto user = dynamic_cast<const UsData*>(&data); user && user->stalling)
    return UIopenManager::Open(
        {.type = "baitan", .tag = Value::object({{"id", user->id.toString()}, {"name", user->stallName}})});
  constexpr int plainBlow = SkillConst::BASIC_SKILL;
  if (thing->kind().foe == ThingKind::person && !FightRules::hostile(FightRules::caseOf(*thing, plainBlow)))
    return SendEvent(EventControl::other_menu, OtherPlayer{data.id, data.nickname()});
  auto pet = dynamic_cast<const PetData*>(&data);
  if (pet && pet->ownerId == UserData::getInstance().userId) return;
  auto cart = dynamic_cast<const DartData*>(&data);
  bool own = cart && cart->ownerId == UserData::getInstance().userId;
  if (!own && !thing->kind().friendly) return fight_.attack(thing);
  auto arrived = [kind = data.kind, id = data.id] {
    if (kind == AnKind::NPC)
      SendEvent(EventControl::reachNpc, int(id.low));
    else
      SendEvent(EventControl::reachThing, kind, id);
  };
  player_.moveToObject(thing, thing->kind().reach, on(this, arrived));
}
