#pragma once
#include "engine/Node3D.h"

class Layer;

// A node that lives: a layer updates it once a frame, and it updates the nodes below it.
class GameObject3D : public Node3D {
 public:
  virtual double alpha() const { return a; }
  virtual void setAlpha(double alpha) { a = float(alpha); }

  // The layer that lists it, or a parent of it.
  Layer* maplayer() const;
  void setMaplayer(Layer* layer) { layer_ = layer; }  // for Layer

  // Takes it off its layer and out of its parent.
  void removeFromLayer();

  void update(double time) override;

 private:
  Layer* layer_ = nullptr;  // the one that lists it itself
};
