#include "world/SceneEffect.h"

#include "engine/effect/EffectUtil.h"

SceneEffect::SceneEffect(Ref<ThingData> given) : Thing(std::move(given)) {
  body->addeffect(EffectUtil::getEffect(data->cid), true);
}
