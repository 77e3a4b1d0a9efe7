#pragma once
#include "world/Thing.h"

// The way to another scene, which the low word of its id names. Who comes to a stand in it goes there.
class SceneExit : public Thing {
 public:
  explicit SceneExit(Ref<ThingData> data);

  int scene() const { return int(data->id.low); }
  double headHeight() const override { return 100; }
};
