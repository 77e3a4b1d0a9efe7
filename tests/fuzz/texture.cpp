#include <algorithm>

#include "format/AlphaJpg.h"
#include "format/Dxt.h"
#include "format/Etc.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ByteView file(data, size);
  ATFDecoder::getJXRContent(file);
  auto texture = ATFDecoder::read(file);
  if (texture && texture->kind != ATFDecoder::Kind::rgba)
    for (size_t i = 0; i < texture->levels.size(); ++i)
      decodeDxt(texture->kind, std::max(1, texture->width >> i), std::max(1, texture->height >> i),
          texture->levels[i]);
  Bytes copy(file.begin(), file.end());
  convertToEtc(copy);
  AlphaJpg::decode2({4, 4, Bytes(64)}, AlphaJpg::decode1(file));
  return 0;
}
