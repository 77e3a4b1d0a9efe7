#pragma once
#include "world/actor/Thing.h"

// Something to be gathered: a herb, ore.
class Produce : public Thing {
 public:
  explicit Produce(Ref<ThingData> data);
  bool hoverTest(Point place) const override;
};
