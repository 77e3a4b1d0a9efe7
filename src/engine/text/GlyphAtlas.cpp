#include "engine/text/GlyphAtlas.h"

#include <algorithm>
#include <cmath>

#include "platform/Font.h"

GlyphAtlas& GlyphAtlas::shared() {
  static auto* atlas = new GlyphAtlas;
  return *atlas;
}

void GlyphAtlas::renew(int side) {
  ++generation_;
  letters_.clear();
  shelves_.clear();
  bottom_ = 0;
  side_ = side;
  texture_ = TextureSet::painted(side, side, TextureFormat::glyphs);
}

bool GlyphAtlas::place(int width, int height, int& x, int& y) {
  Shelf* best = nullptr;
  for (Shelf& shelf : shelves_)
    if (shelf.height >= height && shelf.height <= height + height / 4 + 2 && side_ - shelf.used >= width &&
        (!best || shelf.height < best->height))
      best = &shelf;
  if (!best) {
    if (bottom_ + height > side_) return false;
    shelves_.push_back({bottom_, height, 0});
    best = &shelves_.back();
    bottom_ += height;
  }
  x = best->used;
  y = best->y;
  best->used += width;
  return true;
}

const GlyphAtlas::Letter& GlyphAtlas::letter(char32_t character, float pixels) {
  auto size = std::lround(std::clamp(pixels, 4.0f, largestLetter) * 64);  // as fine as letters are drawn
  uint64_t key = uint64_t(character) << 32 | uint64_t(size);
  if (auto found = letters_.find(key); found != letters_.end()) return found->second;

  Glyph glyph = Font::standard().glyph(character, double(size) / 64);
  Letter letter{};
  letter.advance = float(glyph.advance);
  letter.size = float(size) / 64;
  if (glyph.width == 0) return letters_[key] = letter;

  Glyph soft = glow(glyph, edge);
  int x = 0, y = 0;
  if (!place(soft.width + 1, soft.height + 1, x, y)) {
    renew(std::min(side_ * 2, largest));
    place(soft.width + 1, soft.height + 1, x, y);
  }
  uint8_t* pixel = texture_->pixels().data();
  for (int row = 0; row < soft.height; ++row)
    for (int column = 0; column < soft.width; ++column) {
      uint8_t* at = pixel + 2 * (size_t(y + row) * size_t(side_) + size_t(x + column));
      int inkX = column - edge, inkY = row - edge;
      bool inside = inkX >= 0 && inkY >= 0 && inkX < glyph.width && inkY < glyph.height;
      at[0] = inside ? glyph.coverage[size_t(inkY * glyph.width + inkX)] : uint8_t(0);
      at[1] = soft.coverage[size_t(row * soft.width + column)];
    }
  texture_->changed({x, y, soft.width, soft.height});

  auto side = float(side_);
  letter.left = float(soft.left), letter.top = float(soft.top);
  letter.width = float(soft.width), letter.height = float(soft.height);
  letter.u = float(x) / side, letter.v = float(y) / side;
  letter.uScale = letter.width / side, letter.vScale = letter.height / side;
  return letters_[key] = letter;
}
