#include "format/Amf3.h"

#include "format/ReadObj.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ByteView bytes(data, size);
  auto value = readAmf3(bytes);
  // What was read can be written, and then reads the same.
  if (value) {
    Bytes written = writeAmf3(*value);
    auto again = readAmf3(written);
    if (!again || writeAmf3(*again) != written) __builtin_trap();
  }
  ReadObj::readOBJ(bytes);
  return 0;
}
