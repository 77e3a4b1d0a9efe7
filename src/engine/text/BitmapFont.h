#pragma once
#include <string>

#include "engine/TextureSet.h"

// A picture with twelve characters in a row, each in a square cell.
struct BitmapFont : Counted {
  struct Cell {
    float left, advance;  // in parts of the cell's side; an advance of 0: it lacks the character
    float u, v, uScale, vScale;
  };

  Ref<TextureSet> texture;
  std::u32string characters;  // in their order in the picture
  int numRow = 0;             // characters in later rows than this one are narrow

  Cell cell(char32_t character) const {
    constexpr size_t columns = 12;
    constexpr float margin = 5 / 24.0f;  // on both sides of a narrow one
    size_t index = characters.find(character);
    if (index == std::u32string::npos) return {};
    float side = 1.0f / columns, across = side,
          down = side * float(texture->textureWidth()) / float(texture->textureHeight());
    float left = int(index / columns) > numRow ? margin : 0;
    return {0,
            1 - 2 * left,
            (float(index % columns) + left) * across,
            float(index / columns) * down,
            (1 - 2 * left) * across,
            down};
  }
};
