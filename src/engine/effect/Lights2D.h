#pragma once
#include <vector>

#include "engine/effect/BasicLight3D.h"

// A light on the ground, which makes it half as high as wide.
class Light2D : public BasicLight3D {
 public:
  Light2D() : BasicLight3D(TYPE_POINT) { distance = 400; }
  double pow = 4;  // the higher, the smaller is what it makes bright
};

// Darkens the world, but for where its lights shine. Without any it is not there.
//
//   auto torch = make<Light2D>();
//   engine->light2d->addLight(torch);
//   body->addChild(torch);             // goes with him, and when he goes
class Lights2D : public GameObject3D {
 public:
  Lights2D();

  // It is put beside the overlay, and may be hung up elsewhere then. One that hangs somewhere already is not
  // taken.
  void addLight(const Ref<Light2D>& light);
  void removeLight(Light2D* light);
  const std::vector<Ref<Light2D>>& lights() const { return lights_; }
  static constexpr size_t maxLight = 21;  // that are seen; the first ones

  void forgetLost();        // those that are in the scene no more
  void dispose() override;  // takes all lights away

 private:
  std::vector<Ref<Light2D>> lights_;
};
