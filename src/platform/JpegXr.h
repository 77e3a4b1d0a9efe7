#pragma once
#include "base/Bitmap.h"
#include "base/Result.h"

namespace JpegXr {
bool matches(ByteView file);
Result<Bitmap> measure(ByteView file);  // its size alone
Result<Bitmap> decode(ByteView file);
}  // namespace JpegXr
