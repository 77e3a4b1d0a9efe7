#pragma once
#include "ui/UI3D.h"
#include "ui/UIImage.h"
#include "ui/stage/PointerEvent.h"

// The joystick. It comes to the thumb that touches the lower left corner of the screen, and leads the own
// character until the thumb is gone.
class GamePidView : public UI3D {
 public:
  GamePidView();

 private:
  void restPos();
  void begin(const PointerEvent& finger);
  void move(const PointerEvent& finger);
  void end(const PointerEvent& finger);
  void push(Point way);

  const Ref<UIImage> bg_ = make<UIImage>("png.comp.btn.pidbg"), btn_ = make<UIImage>("png.comp.btn.pidbut");
  static constexpr int nobody = -1;
  int touch_ = nobody;
};
