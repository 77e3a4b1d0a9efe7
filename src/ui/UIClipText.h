#pragma once
#include "ui/UIClip.h"

// A short text, mostly a number, whose characters are frames of a picture.
class UIClipText : public UIBase3D {
 public:
  // The frames stand for these characters, in their order.
  void setSkin(std::string skin, std::string_view characters, int clipX, int clipY);

  const std::string& text() const { return text_; }
  void setText(std::string text);  // characters without a frame leave a gap
  int gap() const { return gap_; }
  void setGap(int units);  // between the characters; negative: closer

  void startAni(Handler<> arrived = {});  // one character after the other jumps up

 private:
  void build();

  std::string skin_, text_;
  std::u32string characters_;
  int clipX_ = 1, clipY_ = 1;
  int gap_ = 0;
};
