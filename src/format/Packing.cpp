#include "format/Packing.h"

#include <zlib.h>

#include <algorithm>

static int windowBits(Packing packing) { return packing == Packing::raw ? -MAX_WBITS : MAX_WBITS; }

Result<Bytes> unpack(ByteView packed, Packing packing, size_t most) {
  if (packed.size() > UINT32_MAX) return Error{"too long"};
  z_stream stream{};
  if (inflateInit2(&stream, windowBits(packing)) != Z_OK) return Error{"no memory"};
  stream.next_in = const_cast<uint8_t*>(packed.data());
  stream.avail_in = uInt(packed.size());
  Bytes plain(std::min(most, std::max<size_t>(packed.size() * 4, 4096)));
  int state = Z_OK;
  while (state == Z_OK) {
    size_t done = stream.total_out;
    if (done == plain.size()) {
      if (done >= most) break;
      plain.resize(std::min(most, done * 2));
    }
    stream.next_out = plain.data() + done;
    stream.avail_out = uInt(std::min<size_t>(plain.size() - done, UINT32_MAX));
    state = inflate(&stream, Z_NO_FLUSH);
  }
  plain.resize(stream.total_out);
  inflateEnd(&stream);
  if (state == Z_STREAM_END) return plain;
  return Error{state == Z_OK ? "too large when unpacked" : "not a deflated stream, or cut off"};
}

Bytes pack(ByteView plain, Packing packing) {
  z_stream stream{};
  constexpr int level = 7;  // 9 saves two bytes of a hundred, in three times the time
  deflateInit2(&stream, level, Z_DEFLATED, windowBits(packing), 8, Z_DEFAULT_STRATEGY);
  Bytes packed(deflateBound(&stream, plain.size()));
  stream.next_in = const_cast<uint8_t*>(plain.data());
  stream.avail_in = uInt(plain.size());
  stream.next_out = packed.data();
  stream.avail_out = uInt(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}
