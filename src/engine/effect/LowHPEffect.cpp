#include "engine/effect/LowHPEffect.h"

#include <cmath>

#include "engine/Instance3D.h"
#include "engine/MeshUtils.h"

namespace {

constexpr const char* vertex = R"(
out vec2 spot;
void main() {
  spot = a0.xy;
  gl_Position = vec4(spot, 0.0, 1.0);
})";
constexpr const char* fragment = R"(
in vec2 spot;
void main() { color = vec4(fc[0].rgb, max(0.0, length(spot) - 0.8) * fc[0].a); })";

class LowHPMaterial : public MaterialBase {
 public:
  LowHPMaterial() {
    blend = Blend::layer;
    passCompareMode = Compare::always;
    culling = Cull::none;
    depthMask = false;
    programSet = make<ProgramSet>(vertex, fragment);
  }

  void draw(Node3D* node, BasicPass3D& pass) override {
    if (!bind()) return;
    Instance3D& instance = *Instance3D::current;
    auto pulse = float(std::sin(instance.time / 400) + 1) / 2;
    instance.setFragmentConstants(0, std::array{1.0f, 0.0f, 0.0f, pulse}.data());
    plane_->xyz->bind(instance, 0);
    plane_->indexBufferSet->draw(instance);
  }

 private:
  Ref<Drawable3D> plane_ = MeshUtils::createPlane(1, 1);
};

}  // namespace

LowHPEffect::LowHPEffect() {
  drawable = Drawable3D::DEF;
  material = make<LowHPMaterial>();
  setVisible(false);
}
