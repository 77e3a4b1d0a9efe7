#include "engine/BasicEngine3D.h"

BasicEngine3D::BasicEngine3D(Ref<Gpu> gpu) : Engine3D(std::move(gpu)) {
  // The ground is seen at an angle, which halves what runs up the screen.
  for (const Ref<Layer>& layer : {root3d, eff3d, eff3d0, screen}) layer->node->setRotationX(60);
  // In the interface y grows downward.
  for (const Ref<Layer>& layer : {newui, newui2}) layer->node->setScaleY(-1);
  for (const Ref<Layer>& layer : {rootbg, rootmap, eff3d0, root3d, eff3d, screen, ui, top3d, newui, newui2})
    addLayer(layer);
  screen->add(lowHpEffect);
}

void BasicEngine3D::dispose() {
  io.forgetFailures();
  instance->dispose();
  for (const Ref<Layer>& layer : layers()) layer->dispose();
  lowHpEffect->setVisible(false);
  screen->add(lowHpEffect);
}
