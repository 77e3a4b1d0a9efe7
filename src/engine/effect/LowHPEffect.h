#pragma once
#include "engine/GameObject3D.h"

// The edges of the screen pulse red while the own character is close to death: it is made visible then.
class LowHPEffect : public GameObject3D {
 public:
  LowHPEffect();
};
