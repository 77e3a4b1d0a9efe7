#include "format/Amf0.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ByteReader in({data, size}, true);
  Value value = readAmf0(in);
  if (!in.ok()) return 0;
  // What was read can be written, and then reads the same.
  ByteWriter out(true), again(true);
  writeAmf0(out, value);
  ByteReader written(out.data, true);
  writeAmf0(again, readAmf0(written));
  if (!written.ok() || written.left() || again.data != out.data) __builtin_trap();
  return 0;
}
