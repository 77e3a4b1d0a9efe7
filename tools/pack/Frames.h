#pragma once
#include <string>
#include <vector>

#include "base/Bitmap.h"
#include "format/ATFDecoder.h"

// One picture of a moving body. The first digit of its name is the direction, counted from 0; without one it
// serves several.
struct Frame {
  std::string name;
  Bitmap picture;  // the whole canvas, whose middle is where the body stands
};

// A file of animations; `name` is for messages. All frames have one size, and only what they show of it is
// kept. `directions`: all of them are shown in so many. Any thread may call this.
Bytes packFrames(const std::string& name, const std::vector<Frame>& frames, double density,
                 ATFDecoder::Kind kind, int directions = 0);
