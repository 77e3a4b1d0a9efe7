#pragma once
#include <vector>

#include "base/Ref.h"

class Node3D;

// The hook of the interface's pointer manager in the engine's frame.
class MouseMgr : public Counted {
 public:
  // Once a frame, when the places of all nodes are known; the pointer in pixels of the screen.
  virtual void update(double mouseX, double mouseY) {}
  virtual std::vector<Node3D*> getObjectsUnderPoint() const { return {}; }
};
