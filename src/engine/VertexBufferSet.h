#pragma once
#include <vector>

#include "gpu/Gpu.h"

class Instance3D;

// One number list of a mesh: so many numbers for each vertex. Sent to the device when first drawn with, and
// again after a change that was told.
class VertexBufferSet : public Counted {
 public:
  explicit VertexBufferSet(int data32PerVertex, std::vector<float> data = {})
      : data32PerVertex(data32PerVertex), data(std::move(data)) {}
  ~VertexBufferSet() override { dispose(); }

  const int data32PerVertex;  // 1 to 4
  std::vector<float> data;
  bool needUpload = true;  // set it after changing the data

  int num() const { return int(data.size()) / data32PerVertex; }  // vertices

  void bind(Instance3D& instance, int slot);
  void dispose();  // frees the device's copy; the next use sends a new one

 private:
  GpuId buffer_ = 0;
  size_t size_ = 0;  // of buffer_, in bytes
};
