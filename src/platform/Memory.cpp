#include "platform/Memory.h"

#include <malloc.h>

// The C library would raise the first limit by itself, and keep what each thread has ever needed. Whole
// windows come and go in a frame: what is small is not sorted then, and some room stays for the next one.
void returnFreedMemory() {
#ifdef __GLIBC__
  constexpr int small = 160, large = 128 << 10, room = 512 << 10;  // bytes
  mallopt(M_MXFAST, small);
  mallopt(M_MMAP_THRESHOLD, large);
  mallopt(M_TOP_PAD, room);
  mallopt(M_TRIM_THRESHOLD, 4 * room);
  mallopt(M_ARENA_MAX, 1);
#endif
}
