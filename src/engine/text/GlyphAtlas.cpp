#include "engine/text/GlyphAtlas.h"

#include <algorithm>
#include <cmath>

#include "platform/Font.h"

GlyphAtlas& GlyphAtlas::shared() {
  static auto* atlas = new GlyphAtlas;
  return *atlas;
}

int GlyphAtlas::generation() {
  if (std::ranges::any_of(pages_, [](const Page& page) { return page.texture->lost(); })) {
    pages_.clear();
    letters_.clear();
    ++generation_;
  }
  return generation_;
}

GlyphAtlas::Page& GlyphAtlas::begin(size_t index) {
  newest_ = index;
  if (index == pages_.size()) {
    pages_.emplace_back();
  } else {
    std::erase_if(letters_, [&](const auto& letter) { return letter.second.page == index; });
    ++generation_;
  }
  Page& page = pages_[index];
  page = {TextureSet::written(side, side, TextureFormat::glyphs)};
  page.texture->awaited = true;
  return page;
}

GlyphAtlas::Place GlyphAtlas::place(int width, int height) {
  Shelf* best = nullptr;
  size_t at = 0;
  for (size_t i = 0; i < pages_.size(); ++i)
    for (Shelf& shelf : pages_[i].shelves)
      if (shelf.height >= height && shelf.height <= height + height / 4 + 2 && side - shelf.used >= width &&
          (!best || shelf.height < best->height))
        best = &shelf, at = i;
  if (!best) {
    bool full = pages_.empty() || pages_[newest_].bottom + height > side;
    Page& page = full ? begin(pages_.size() < most ? pages_.size() : (newest_ + 1) % most) : pages_[newest_];
    page.shelves.push_back({page.bottom, height, 0});
    // What lies between the letters is seen at their edges when they are stretched.
    page.texture->write({0, page.bottom, side, height}, Bytes(size_t(2 * side * height)));
    page.bottom += height;
    best = &page.shelves.back(), at = newest_;
  }
  best->used += width;
  return {uint8_t(at), best->used - width, best->y};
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
  auto [page, x, y] = place(soft.width + 1, soft.height + 1);
  Bytes picture(2 * soft.coverage.size());
  for (int row = 0; row < soft.height; ++row)
    for (int column = 0; column < soft.width; ++column) {
      auto at = size_t(row * soft.width + column);
      int inkX = column - edge, inkY = row - edge;
      bool inside = inkX >= 0 && inkY >= 0 && inkX < glyph.width && inkY < glyph.height;
      picture[2 * at] = inside ? glyph.coverage[size_t(inkY * glyph.width + inkX)] : uint8_t(0);
      picture[2 * at + 1] = soft.coverage[at];
    }
  pages_[page].texture->write({x, y, soft.width, soft.height}, std::move(picture));

  constexpr auto side = float(GlyphAtlas::side);
  letter.page = page;
  letter.left = float(soft.left), letter.top = float(soft.top);
  letter.width = float(soft.width), letter.height = float(soft.height);
  letter.u = float(x) / side, letter.v = float(y) / side;
  letter.uScale = letter.width / side, letter.vScale = letter.height / side;
  return letters_[key] = letter;
}
