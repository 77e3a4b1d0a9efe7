#pragma once
#include "engine/BasicDoTransform3D.h"
#include "engine/QuadBatch.h"

class Instance3D;

// Draws nodes by their materials, in their order.
class BasicPass3D {
 public:
  QuadBatch quads;  // for materials; see there

  void pass(Instance3D& instance, const BasicDoTransform3D& transform, int list);
  void draw(Node3D& node) {
    MaterialBase* material = node.material;
    if (!material) return;
    if (!material->quads) quads.flush();
    material->draw(&node, *this);
  }
};
