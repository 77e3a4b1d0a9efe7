#pragma once
#include "base/Bytes.h"
#include "base/Result.h"

// Deflated data, with or without the header and the check sum of zlib.
enum class Packing { raw, zlib };

// Refuses broken data and what would grow beyond `most` bytes. Bytes after the end are ignored.
Result<Bytes> unpack(ByteView packed, Packing packing, size_t most = 64 << 20);
Bytes pack(ByteView plain, Packing packing);
