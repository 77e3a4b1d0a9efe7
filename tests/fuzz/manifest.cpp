#include "format/Manifest.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto manifest = readManifest({data, size});
  if (manifest && !readManifest(writeManifest(*manifest))) __builtin_trap();
  return 0;
}
