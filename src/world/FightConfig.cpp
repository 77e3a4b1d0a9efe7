#include "world/FightConfig.h"

#include "data/AnKind.h"
#include "data/ErrorUtil.h"
#include "engine/effect/EffectUtil.h"
#include "game/ErrAlert.h"
#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "world/ThingKind.h"
#include "world/ThingUtil.h"

namespace {

Int64& selected = GlobalVar::fresh<Int64>();
Ref<Effect>& ring = GlobalVar::fresh<Ref<Effect>>();

bool peaceful(const ThingData& thing) {
  return ThingKind::of(thing).friendly ||
         (thing.kind == AnKind::PET &&
          static_cast<const PetData&>(thing).ownerId == UserData::getInstance().userId);
}

}  // namespace

Int64 FightConfig::selectID() { return selected; }

void FightConfig::select(Int64 id) {
  if (id == selected || id == UserData::getInstance().userId) return;
  Thing* thing = ThingUtil::getThingById(id);
  constexpr int ofTheOwnTeam = 20112;
  if (thing && GlobalVar::isDifferentiateTeam && thing->data->kind == AnKind::USER &&
      static_cast<UsData&>(*thing->data).teamNumber == UserData::getInstance().data->teamNumber)
    return ErrAlert::alertLanguage(ofTheOwnTeam);
  if (Thing* before = ThingUtil::getThingById(std::exchange(selected, id))) before->sprite->ShowName(false);
  if (ring) ring->removeFromLayer();
  ring = nullptr;
  Ref<UsData> player;
  Ref<AnData> boss;
  if (thing) {
    ring = EffectUtil::getEffect(peaceful(*thing->data) ? "npcSelect" : "anSelect");
    thing->body->addeffect(ring, true);
    thing->sprite->ShowName(true);
    if (thing->data->kind == AnKind::USER) player = static_cast<UsData*>(thing->data.get());
    if (AnKind::isBoss(thing->data->cid)) boss = static_cast<AnData*>(thing->data.get());
  }
  SendEvent(EventControl::Click_other, player);
  SendEvent(EventControl::Click_Boss, boss);
}
