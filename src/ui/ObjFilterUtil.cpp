#include "ui/ObjFilterUtil.h"

#include <cmath>

#include "base/Clock.h"
#include "ui/UIButton.h"
#include "ui/stage/App.h"

namespace {

// A light around the button that breathes.
class Shine : public UIImage {
 public:
  Shine() : UIImage("png.comp.shine") { mouseEnabled = false; }

  void setScene(Scene3D* scene) override {
    UIImage::setScene(scene);
    if (scene)
      App::timer.doFrameLoop(1, on<&Shine::breathe>(this));
    else
      App::timer.clearTimer(on<&Shine::breathe>(this));
  }

 private:
  void breathe() { setAlpha(0.65 + 0.35 * std::sin(double(Clock::now()) / 250)); }
};

}  // namespace

void ObjFilterUtil::showEffect(Node3D* node, bool on) {
  auto button = dynamic_cast<UIButton*>(node);
  if (!button) return;
  Ref<Shine> shine;
  for (const Ref<Node3D>& child : button->children())
    if (auto found = dynamic_cast<Shine*>(child.get())) shine = found;
  if (!on) {
    button->removeChild(shine);
    return;
  }
  if (!shine) shine = make<Shine>();
  constexpr double beyond = 9;  // the picture's margin
  shine->setPosition(-beyond, -beyond);
  shine->setSize(button->width() + 2 * beyond, button->height() + 2 * beyond);
  button->addChild(shine);
}
