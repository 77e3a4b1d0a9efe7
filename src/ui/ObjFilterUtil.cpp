#include "ui/ObjFilterUtil.h"

#include "ui/UIButton.h"
#include "ui/UIClip.h"

void ObjFilterUtil::showEffect(Node3D* node, bool on) {
  static const std::string name = "texiaoeff";
  auto button = dynamic_cast<UIButton*>(node);
  if (!button) return;
  Ref<Node3D> old = button->getChildByName(name);
  if (!on) {
    button->removeChild(old);
    return;
  }
  auto clip =
      old ? Ref<UIClip>(static_cast<UIClip*>(old.get())) : make<UIClip>("png.comp.effect.clip_anniu", 4, 3);
  clip->name = name;
  clip->mouseEnabled = clip->mouseChildren = false;
  clip->setAutoPlay(true);
  // The light runs round the outside of the button.
  clip->setX(-(button->width() + 40) * 20 / 224);
  clip->setY(-(button->height() + 54) * 27 / 110);
  clip->setSize(button->width() + 40, button->height() + 54);
  button->addChild(clip);
  clip->play();
}
