#pragma once
#include "base/Bytes.h"

// A decoded picture: rows from the top, each pixel red, green, blue, alpha. Colours are not multiplied by
// alpha.
struct Bitmap {
  int width = 0;
  int height = 0;
  Bytes rgba;
};
