#pragma once
#include "ui/UI3D.h"
#include "ui/UIButton.h"

// The menu at the middle of the lower edge. Its button slides those that lead to the windows out to both
// sides; a tap on the map takes them back.
class MZhuKong3D : public UI3D {
 public:
  MZhuKong3D();

 private:
  void place();
  void slide();
  void hideMenu();

  const Ref<UIButton> btn_hpmp_ = make<UIButton>("png.states.round-menu");
  std::vector<Ref<UIButton>> buttons_;
  bool open_ = false;
};
