#pragma once
#include "base/Bitmap.h"

// A picture in blocks of 4 x 4 pixels that every phone reads, as ETC2: 8 bytes each, and 8 more for the
// alpha.
Bytes encodeEtc(bool alpha, const Bitmap& picture);
