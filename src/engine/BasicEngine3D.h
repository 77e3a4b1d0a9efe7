#pragma once
#include "engine/Engine3D.h"
#include "engine/effect/Lights2D.h"
#include "engine/effect/LowHPEffect.h"

// The engine that the game makes, with its ten layers. In the order in which they are drawn:
class BasicEngine3D : public Engine3D {
 public:
  explicit BasicEngine3D(Ref<Gpu> gpu);

  const Ref<Layer> rootbg = make<Layer>();
  const Ref<Layer> rootmap = make<Layer>();  // map tiles
  const Ref<Layer> eff3d0 = make<Layer>();   // effects below the actors
  const Ref<Layer> root3d = make<Layer>();   // actors
  const Ref<Layer> eff3d = make<Layer>();    // effects above them
  const Ref<Layer> screen = make<Layer>();   // what darkens or colours the world
  const Ref<Layer> ui = make<Layer>();       // damage numbers
  const Ref<Layer> top3d = make<Layer>();    // over the actors' heads
  const Ref<Layer> newui = make<Layer>();    // health bars
  const Ref<Layer> newui2 = make<Layer>();   // the whole interface

  // On `screen`:
  const Ref<Lights2D> light2d = make<Lights2D>();
  const Ref<LowHPEffect> lowHpEffect = make<LowHPEffect>();

  // 0: the game's camera. 1: one in perspective, which can be moved and turned, while the ground lies flat
  // before it. It begins where the interface looks as ever.
  int cameraType() const { return cameraType_; }
  void setCameraType(int type);

  // Empties the layers and lets go of the context, for a new login.
  void dispose();

 private:
  int cameraType_ = 0;
};
