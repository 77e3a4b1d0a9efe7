#pragma once
#include "base/Geometry.h"
#include "engine/text/GlyphAtlas.h"

// Pictures that stand among the letters of any text, each for a character of its own.
//   Signs::set(texture, {0, 0, 0.5, 0.25}, 30);
//   appendCodePoint(text, Signs::first);
namespace Signs {

constexpr char32_t first = 0xE000;  // where no letters are; the others follow

// Twelve in a row, each in a square cell; `part` is where they lie in the texture, in fractions of it.
void set(Ref<TextureSet> texture, const Rect& part, int count);

const GlyphAtlas::Letter* letter(char32_t character);  // null: it is a letter
TextureSet& texture();

}  // namespace Signs
