#pragma once
#include "engine/Node3D.h"

// A light, where the node stands.
class BasicLight3D : public Node3D {
 public:
  enum Type { TYPE_AMBIENT, TYPE_DISTANT, TYPE_POINT, TYPE_SPOT };
  explicit BasicLight3D(Type lightType = TYPE_DISTANT) : lightType(lightType) {}

  Type lightType;
  std::array<float, 4> color = {1, 1, 1, 1};
  double distance = 1000;  // how far it reaches
};
