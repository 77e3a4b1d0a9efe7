#pragma once
#include "engine/text/TextField.h"

class Text;

// A short text in the world. It looks as its layer says; x and y are its upper left corner there. Fade it
// with `a`.
class TextLine : public TextField {
 public:
  explicit TextLine(std::string_view text = {});

 private:
  friend class Text;
  double pixelScale() const override;
};
