#pragma once
#include <optional>

#include "base/Bitmap.h"

// Pictures whose colours are a JPEG and whose alpha plane, one byte a pixel, follows it.
namespace AlphaJpg {

// The alpha plane of an image file; none for an ordinary picture, or when it is damaged. The file itself goes
// to the picture decoder as it is.
std::optional<Bytes> decode1(ByteView file);

// Puts the alpha plane into the decoded picture. Pixels beyond the plane's end become transparent.
Bitmap decode2(Bitmap colours, const std::optional<Bytes>& alpha);

Bytes write(ByteView jpeg, ByteView alpha);

}  // namespace AlphaJpg
