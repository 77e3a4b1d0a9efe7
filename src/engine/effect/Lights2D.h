#pragma once
#include <vector>

#include "engine/effect/BasicLight3D.h"

// A light on the ground, which makes it half as high as wide.
class Light2D : public BasicLight3D {
 public:
  Light2D() : BasicLight3D(TYPE_POINT) { distance = 400; }
  double pow = 4;  // the higher, the smaller is what it makes bright
};

// Darkens the world, but for where its lights shine. Without any it is not there. Its colour and alpha are
// those of the dark; a light's alpha is how far it has come up.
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
  static constexpr size_t maxLight = 21;         // that are seen; the first ones
  const std::vector<const Light2D*>& shining();  // these, as of now

  void dispose() override;  // takes all lights away

 private:
  std::vector<Weak<Light2D>> lights_;
  std::vector<const Light2D*> shining_;
};
