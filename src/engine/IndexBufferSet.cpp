#include "engine/IndexBufferSet.h"

#include "engine/Instance3D.h"

void IndexBufferSet::draw(Instance3D& instance) {
  Gpu& gpu = *instance.gpu;
  size_t size = data.size() * sizeof(uint16_t);
  if (!gpu.alive(buffer_) || size != size_) {
    dispose();
    buffer_ = gpu.createBuffer(size, true, false);
    size_ = size;
    needUpload = true;
  }
  if (needUpload) gpu.uploadBuffer(buffer_, {reinterpret_cast<const uint8_t*>(data.data()), size});
  needUpload = false;
  int all = int(data.size() / 3);
  instance.drawTriangles(buffer_, numTriangles < 0 ? all : std::min(numTriangles, all));
}

void IndexBufferSet::dispose() {
  if (buffer_ && Instance3D::current) Instance3D::current->destroy(buffer_);
  buffer_ = 0;
}
