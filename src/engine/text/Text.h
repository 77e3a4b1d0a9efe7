#pragma once
#include "engine/GameObject3D.h"
#include "engine/text/TextLine.h"

// A layer of short texts that look alike: the names over heads, the numbers of hits. In it y grows downward.
//
//   auto numbers = make<Text>(24);
//   numbers->addBmdFont(texture, "+-0123456789");
//   engine->top3d->add(numbers);
//   numbers->addText(make<TextLine>("-2486"));
class Text : public GameObject3D {
 public:
  explicit Text(int fontSize = 12, float glow = 0);  // glow: how dense a dark soft edge is, 0 to 1

  // Above the others. Takes the line from the layer that had it.
  void addText(const Ref<TextLine>& line);
  void removeText(TextLine* line) { removeChild(line); }

  // Some characters are pictures: in rows, in the order of `characters`. Those in later rows than `numrow`
  // are narrow. For lines that are added from now on; of two fonts that have one, the first draws it.
  void addBmdFont(Ref<TextureSet> picture, std::string_view characters, int numrow = 0);

 private:
  int fontSize_;
  float glow_;
  std::vector<Ref<BitmapFont>> fonts_;
};
