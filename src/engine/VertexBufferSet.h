#pragma once
#include <vector>

#include "engine/DeviceBuffer.h"

class Instance3D;

// One number list of a mesh: so many numbers for each vertex.
class VertexBufferSet : public DeviceBuffer {
 public:
  explicit VertexBufferSet(int data32PerVertex, std::vector<float> data = {})
      : DeviceBuffer(false), data32PerVertex(data32PerVertex), data(std::move(data)) {}

  const int data32PerVertex;  // 1 to 4
  std::vector<float> data;

  int num() const { return int(data.size()) / data32PerVertex; }  // vertices

  void bind(Instance3D& instance, int slot);
};
