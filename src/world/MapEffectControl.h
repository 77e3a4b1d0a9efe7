#pragma once
#include "engine/GameObject3D.h"

// The weather of the scene: rain around the own character, and lightning now and then.
class MapEffectControl : public GameObject3D {
 public:
  static bool rainsIn(int scene);
  MapEffectControl();
  void update(double time) override;

 private:
  double strikesAt_ = 0;  // milliseconds of the layer's clock
};
