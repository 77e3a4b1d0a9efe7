#pragma once
#include "ui/UIImage.h"
#include "ui/UILabel.h"

// The layer of the tips, App::tip, above everything. A tip appears at the finger and goes with the next
// touch.
class TipManager : public UIBase3D {
 public:
  TipManager();

  // On UIMouseMgr::stage, for whoever has no component of its own to tap.
  static constexpr Event<std::string> SHOW_TIP{"showTip"};
  static constexpr Event<> HIDE_TIP{"hideTip"};

  Weak<UIBase3D> target;  // whose tip it is

  void show(const std::string& html);
  Handler<std::string> defaultTipHandler;  // shows texts in a way of its own
  void closeAll();
  bool isShowTips() const { return numChildren() > 0; }

 private:
  const Ref<UIImage> background_;
  const Ref<UILabel> text_;
};
