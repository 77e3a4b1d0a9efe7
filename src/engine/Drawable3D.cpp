#include "engine/Drawable3D.h"

const Ref<Drawable3D> Drawable3D::DEF = make<Drawable3D>();

void Drawable3D::dispose() {
  if (indexBufferSet) indexBufferSet->dispose();
  for (VertexBufferSet* set : {xyz.get(), norm.get(), uv.get(), color.get(), random.get()})
    if (set) set->dispose();
}
