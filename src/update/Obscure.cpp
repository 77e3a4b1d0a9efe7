#include "update/Obscure.h"

#include <bit>

void Obscure::decode(Bytes& buffer) {
  constexpr uint32_t mark = 1663185969, withKeys = 2556786822, withoutKeys = 2556786821;
  if (buffer.size() <= 12) return;
  ByteReader trailer(buffer);
  trailer.seek(buffer.size() - 12);
  int key = trailer.u16(), nkey = trailer.u16();
  uint32_t first = trailer.u32(), second = trailer.u32();
  if (first != mark || (second != withKeys && second != withoutKeys)) return;
  if (second == withKeys) {
    key_ = key;
    nkey_ = nkey;
  }
  buffer.resize(buffer.size() - (second == withKeys ? 12 : 8));

  for (size_t i = 0; i + 4 <= buffer.size(); i += 4) {
    uint8_t* at = buffer.data() + i;
    uint32_t word = uint32_t(at[0]) | uint32_t(at[1]) << 8 | uint32_t(at[2]) << 16 | uint32_t(at[3]) << 24;
    word = std::rotl(word, (i % 8 ? nkey_ : key_) % 32);
    for (int byte = 0; byte < 4; ++byte) at[byte] = uint8_t(word >> (8 * byte));
  }
}
