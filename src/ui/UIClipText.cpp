#include "ui/UIClipText.h"

#include "base/Text.h"
#include "ui/Tween.h"

void UIClipText::setSkin(std::string skin, std::string_view characters, int clipX, int clipY) {
  skin_ = std::move(skin);
  characters_ = decodeUtf8(characters);
  clipX_ = clipX;
  clipY_ = clipY;
  build();
}

void UIClipText::setText(std::string text) {
  text_ = std::move(text);
  build();
}

void UIClipText::setGap(int units) {
  gap_ = units;
  build();
}

void UIClipText::build() {
  removeAllChild();
  double x = 0;
  for (std::string_view rest = text_; !rest.empty();) {
    size_t frame = characters_.find(takeCodePoint(rest));
    auto character = make<UIClip>(skin_, clipX_, clipY_);
    int step = int(character->width()) + gap_;
    if (frame != characters_.npos) {
      character->setX(x);
      character->setIndex(int(frame));
      addChild(character);
    }
    x += step;
  }
  if (color()) setColor(color());
}
