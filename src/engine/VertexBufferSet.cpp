#include "engine/VertexBufferSet.h"

#include "engine/Instance3D.h"

void VertexBufferSet::bind(Instance3D& instance, int slot) {
  Gpu& gpu = *instance.gpu;
  size_t size = data.size() * sizeof(float);
  if (!gpu.alive(buffer_) || size != size_) {
    dispose();
    buffer_ = gpu.createBuffer(size, false, false);
    size_ = size;
    needUpload = true;
  }
  if (needUpload) gpu.uploadBuffer(buffer_, {reinterpret_cast<const uint8_t*>(data.data()), size});
  needUpload = false;
  auto format = VertexFormat(int(VertexFormat::float1) + data32PerVertex - 1);
  instance.setVertexBuffer(slot, buffer_, format, 0, data32PerVertex * int(sizeof(float)));
}

void VertexBufferSet::dispose() {
  if (buffer_ && Instance3D::current) Instance3D::current->destroy(buffer_);
  buffer_ = 0;
}
