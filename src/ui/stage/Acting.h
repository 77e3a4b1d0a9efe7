#pragma once
#include <utility>

#include "ui/UIButton.h"

// Whose tap is acted on, for whoever needs to know what it leads to; null: nobody's. What comes onto the
// screen meanwhile asks for things of its own.
class Acting {
 public:
  explicit Acting(UIButton* button, UIBase3D* comes = nullptr)
      : before_(std::exchange(now_, button)), cameBefore_(std::exchange(comes_, comes)) {}
  ~Acting() { now_ = before_, comes_ = cameBefore_; }
  Acting(const Acting&) = delete;

  static UIButton* now() { return now_; }      // its memory lasts longer than the handler
  static UIBase3D* comes() { return comes_; }  // onto the screen, and asks for what it shows

  // Something that the button led to is on its way, or has come. Until all has, the button is off, whatever
  // its window says of it.
  static void await(UIButton& button);
  static void arrived(UIButton& button);
  // And then it stays off for a moment: nobody has read yet what the next tap would do.
  static void rest(UIButton& button);

 private:
  friend class UIBase3D;
  static bool keepsOff(const UIBase3D& component, bool disabled);  // what is wanted of it comes true later

  inline static UIButton* now_ = nullptr;
  inline static UIBase3D* comes_ = nullptr;
  UIButton* before_;
  UIBase3D* cameBefore_;
};
