#pragma once
#include "engine/IndexBufferSet.h"
#include "engine/VertexBufferSet.h"

// A mesh. Every part may be missing.
class Drawable3D : public Counted {
 public:
  Ref<IndexBufferSet> indexBufferSet;
  Ref<VertexBufferSet> xyz, norm, uv, color;
  Ref<VertexBufferSet> random;  // of particles

  void dispose();  // frees what the device holds; the next use sends it again

  // The shared empty one: gets a node drawn whose material needs no mesh.
  static const Ref<Drawable3D> DEF;
};
