#pragma once
#include <array>

#include "engine/GameObject3D.h"

// A light. It shines where the node is.
class BasicLight3D : public GameObject3D {
 public:
  enum Type { TYPE_AMBIENT, TYPE_DISTANT, TYPE_POINT, TYPE_SPOT };
  explicit BasicLight3D(int lightType = TYPE_DISTANT) : lightType(lightType) {}

  int lightType;
  std::array<float, 4> color = {1, 1, 1, 1};
  double distance = 1000;  // how far it reaches, in units of the world
  bool shadowMapEnabled = false;
  int shadowMapSize = 1024;
  double innerConeAngle = 3.14 / 6, outerConeAngle = 3.14 / 3;  // of a spot, in radians
};
