#pragma once
#include "base/Bytes.h"

// Restores resource files that the resource build scrambled: their 32-bit words are rotated, the even ones by
// one key and the odd ones by another, and a trailer marks them.
class Obscure {
 public:
  Obscure(int key, int nkey) : key_(key), nkey_(nkey) {}

  // In place; a buffer without the trailer stays as it is. A trailer may bring its own keys, which hold from
  // then on for buffers that bring none.
  void decode(Bytes& buffer);

 private:
  int key_;
  int nkey_;
};
