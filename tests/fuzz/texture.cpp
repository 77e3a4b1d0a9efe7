#include "format/AlphaJpg.h"
#include "format/Dxt.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ByteView file(data, size);
  ATFDecoder::getJXRContent(file);
  auto texture = ATFDecoder::read(file);
  if (texture && texture->kind != ATFDecoder::Kind::rgba)
    decodeDxt(texture->kind, texture->width, texture->height, texture->levels[0]);
  AlphaJpg::decode2({4, 4, Bytes(64)}, AlphaJpg::decode1(file));
  return 0;
}
