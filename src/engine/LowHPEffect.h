#pragma once
#include "engine/GameObject3D.h"

// Makes the edges of the screen pulse red. It is set visible while the own character is close to death.
class LowHPEffect : public GameObject3D {
 public:
  LowHPEffect();
};
