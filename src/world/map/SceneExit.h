#pragma once
#include "world/map/SceneEffect.h"

// The way to another scene, which the low word of its id names. Who comes to a stand in it goes there.
class SceneExit : public SceneEffect {
 public:
  explicit SceneExit(Ref<ThingData> data) : SceneEffect(std::move(data)) { outline = {-44, -25, 88, 50}; }

  virtual int scene() const { return int(data->id.low); }
  double headHeight() const override { return 100; }
};
