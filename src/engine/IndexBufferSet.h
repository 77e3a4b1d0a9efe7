#pragma once
#include <vector>

#include "gpu/Gpu.h"

class Instance3D;

// The triangles of a mesh, three vertex numbers each.
class IndexBufferSet : public Counted {
 public:
  explicit IndexBufferSet(std::vector<uint16_t> data = {}) : data(std::move(data)) {}
  ~IndexBufferSet() override { dispose(); }

  std::vector<uint16_t> data;
  bool needUpload = true;  // set it after changing the data
  int numTriangles = -1;   // draw only so many from the start; -1: all

  // Every triangle of the game is drawn here. Draws nothing while no program is bound.
  void draw(Instance3D& instance);
  void dispose();

 private:
  GpuId buffer_ = 0;
  size_t size_ = 0;
};
