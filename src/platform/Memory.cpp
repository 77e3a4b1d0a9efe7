#include "platform/Memory.h"

#include <malloc.h>

// The C library would raise the first limit by itself, and keep what each thread has ever needed.
void returnFreedMemory() {
#ifdef __GLIBC__
  constexpr int large = 128 << 10;  // bytes
  mallopt(M_MMAP_THRESHOLD, large);
  mallopt(M_TRIM_THRESHOLD, large);
  mallopt(M_ARENA_MAX, 1);
#endif
}
