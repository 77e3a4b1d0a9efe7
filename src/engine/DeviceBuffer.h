#pragma once
#include "gpu/Gpu.h"

// The numbers of a mesh on the device. They are sent when they are first drawn with, and again after a change
// that was told.
class DeviceBuffer : public Counted {
 public:
  ~DeviceBuffer() override { dispose(); }

  bool needUpload = true;  // set it after changing the data
  void dispose();          // frees the device's copy; the next use sends a new one

 protected:
  explicit DeviceBuffer(bool indices) : indices_(indices) {}
  GpuId upToDate(Gpu& gpu, const void* data, size_t size);

 private:
  const bool indices_;
  GpuId buffer_ = 0;
  size_t size_ = 0;  // of buffer_, in bytes
};
