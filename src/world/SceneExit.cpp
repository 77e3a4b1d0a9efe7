#include "world/SceneExit.h"

#include "engine/effect/EffectUtil.h"

SceneExit::SceneExit(Ref<ThingData> given) : Thing(std::move(given)) {
  outline = {-44, -25, 88, 50};
  body->addeffect(EffectUtil::getEffect(data->cid), true);
}
