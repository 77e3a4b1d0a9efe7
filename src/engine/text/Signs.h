#pragma once
#include "base/Geometry.h"
#include "engine/text/GlyphAtlas.h"

// Pictures that stand among the letters of any text, each for a character of its own.
//   Signs::set(texture, {0, 0, 0.04, 0.08}, 30);
//   appendCodePoint(text, Signs::first);
namespace Signs {

constexpr char32_t first = 0xE000;  // where no letters are; the others follow

// Twelve in a row, each in a square cell; `cell` is the first one, in fractions of the texture, which may not
// have been read yet.
void set(Ref<TextureSet> texture, const Rect& cell, int count);

const GlyphAtlas::Letter* letter(char32_t character);  // null: it is a letter
TextureSet& texture();

}  // namespace Signs
