#pragma once
#include "hud/MenuButtons.h"

// The menu at the middle of the lower edge. Its button slides those that features have brought out to both
// sides; a tap on the map takes them back. While it is closed it shows the red dot of any of them.
class MZhuKong3D : public UI3D {
 public:
  MZhuKong3D();

 private:
  void place();
  void slide();
  void hideMenu();
  void mark();

  const Ref<UIButton> btn_hpmp_ = make<UIButton>("png.states.round-menu");
  const Ref<UIImage> news_ = make<UIImage>("png.comp.red-dot");
  std::vector<std::pair<MenuButton, Ref<UIButton>>> buttons_;
  bool open_ = false;
};
