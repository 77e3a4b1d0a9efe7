#pragma once
#include "engine/GameObject3D.h"
#include "engine/QuadBatch.h"

// Players behind a chief shine through him, as they do behind a tree: they are drawn once more above him,
// pale.
class SeenThrough : public GameObject3D {
 public:
  SeenThrough();
  void draw(QuadBatch& quads);  // for its material
};
