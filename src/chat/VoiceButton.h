#pragma once
#include <functional>

#include "chat/Voice.h"
#include "ui/UIBase3D.h"

// Makes a button one to hold while speaking. It is off as long as a clip is on its way, and not there when
// nobody can speak.
//   talk_ = make<VoiceButton>(*btn_yuyin, [this] { return target(); });
class VoiceButton : public Counted {
 public:
  // Who will hear it, asked when the finger comes down. Nothing: nobody may, and the player was told why.
  using Target = std::function<std::optional<VoiceTarget>()>;
  VoiceButton(UIBase3D& button, Target target);

 private:
  void down(const PointerEvent& event);
  void up(const PointerEvent& event);
  void out(const PointerEvent& event);
  void changed(int state);

  Weak<UIBase3D> button_;
  Target target_;
  std::optional<int> touch_;  // the finger that speaks
};
