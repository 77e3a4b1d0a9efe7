#include "format/FilterPack.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  FilterPack pack = readFilterPack({data, size});
  // What was read can be written, and then reads the same.
  FilterPack again = readFilterPack(writeFilterPack(pack));
  if (again.files != pack.files || !again.error.empty()) __builtin_trap();
  return 0;
}
