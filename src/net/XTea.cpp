#include "net/XTea.h"

#include <array>

namespace {
constexpr uint32_t delta = 0x9E3779B9;

struct Mixer {
  std::array<uint32_t, 4> k;

  Mixer(int32_t key, int32_t salt) {
    for (size_t i = 0; i < 4; ++i)
      k[i] = uint32_t(key >> XTea::keyShift) * XTea::keyFactors[i] + uint32_t(salt);
  }
  // The right shifts copy the sign, unlike those of the published cipher.
  uint32_t operator()(uint32_t z, uint32_t y, uint32_t sum, size_t p, uint32_t e) const {
    return ((uint32_t(int32_t(z) >> 5) ^ y << 2) + (uint32_t(int32_t(y) >> 3) ^ z << 4)) ^
           ((sum ^ y) + (k[(p & 3) ^ e] ^ z));
  }
};
}  // namespace

void XTea::encrypt(std::span<uint32_t> v, int32_t key, int32_t salt) {
  size_t n = v.size();
  if (n < 2) return;
  const Mixer mix(key, salt);
  uint32_t z = v[n - 1], sum = 0;
  for (size_t cycle = 6 + 52 / n; cycle; --cycle) {
    sum += delta;
    uint32_t e = sum >> 2 & 3;
    for (size_t p = 0; p < n; ++p) z = v[p] += mix(z, v[p + 1 < n ? p + 1 : 0], sum, p, e);
  }
}

void XTea::decrypt(std::span<uint32_t> v, int32_t key, int32_t salt) {
  size_t n = v.size();
  if (n < 2) return;
  const Mixer mix(key, salt);
  uint32_t y = v[0];
  for (uint32_t sum = uint32_t(6 + 52 / n) * delta; sum; sum -= delta) {
    uint32_t e = sum >> 2 & 3;
    for (size_t p = n; p-- > 0;) y = v[p] -= mix(v[p ? p - 1 : n - 1], y, sum, p, e);
  }
}
