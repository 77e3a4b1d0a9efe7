#pragma once
#include <string>

#include "engine/GameObject3D.h"

// The weather of the scene, around the own character: what its record names, or rain with lightning now and
// then.
class MapEffectControl : public GameObject3D {
 public:
  static bool rainsIn(int scene);
  static std::string weatherOf(int scene);  // an effect, "" for none
  explicit MapEffectControl(int scene);
  void update(double time) override;

 private:
  const bool strikes_;
  double strikesAt_ = 0;  // milliseconds of the layer's clock
};
