#include "engine/GameObject3D.h"

#include "engine/Layer.h"

Layer* GameObject3D::maplayer() const {
  if (layer_) return layer_;
  auto above = dynamic_cast<GameObject3D*>(parent());
  return above ? above->maplayer() : nullptr;
}

void GameObject3D::removeFromLayer() {
  Ref<GameObject3D> keep = this;
  if (Layer* layer = maplayer()) layer->remove(this);
  if (parent()) parent()->removeChild(this);
}

void GameObject3D::update(double time) {
  // By position: children come and go meanwhile.
  for (int i = 0; i < numChildren(); ++i) Ref<Node3D>(getChildAt(i))->update(time);
}
