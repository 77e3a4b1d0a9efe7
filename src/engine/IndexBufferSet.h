#pragma once
#include <vector>

#include "engine/DeviceBuffer.h"

class Instance3D;

// The triangles of a mesh, three vertex numbers each.
class IndexBufferSet : public DeviceBuffer {
 public:
  explicit IndexBufferSet(std::vector<uint16_t> data = {}) : DeviceBuffer(true), data(std::move(data)) {}

  std::vector<uint16_t> data;
  int numTriangles = -1;  // draw only so many from the start; -1: all

  // Every triangle of the game is drawn here. Draws nothing while no program is bound.
  void draw(Instance3D& instance);
};
