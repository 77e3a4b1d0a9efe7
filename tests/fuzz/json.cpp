#include "format/Json.h"

#include "format/JSONModelDecoder.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto value = readJson(textOf({data, size}));
  if (value) {
    if (!readJson(writeJson(*value))) __builtin_trap();
    JSONModelDecoder::decode(*value);
  }
  return 0;
}
