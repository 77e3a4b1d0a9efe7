#pragma once
#include "base/Bitmap.h"
#include "base/Result.h"

// JPEG, JPEG XR and PNG files. They may come from strangers.
Result<Bitmap> decodePicture(ByteView file);
Result<Bitmap> measurePicture(ByteView file);  // its size alone, without pixels
Bytes encodePng(const Bitmap& picture);
Bytes encodeJpeg(const Bitmap& picture, int quality);  // 1 to 100; without its alpha
