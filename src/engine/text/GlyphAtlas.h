#pragma once
#include <unordered_map>
#include <vector>

#include "engine/TextureSet.h"

// The letters of all texts, each drawn once for a size and kept in one texture. When the texture is full it
// grows; at its largest everything is dropped, and what is still shown is drawn again.
class GlyphAtlas {
 public:
  struct Letter {
    float left, top;      // of the picture from the pen, in pixels; top is above the base line
    float width, height;  // of the picture, its soft edge included; 0 for a blank
    float u, v, uScale, vScale;
    float advance;
    float size;  // of the type that it was drawn for; very large ones are stretched by who draws them
  };

  static constexpr float baseLine = 0.86f;  // of a line's height, from its top: Chinese letters fill it

  static GlyphAtlas& shared();

  // Valid until generation() changes.
  const Letter& letter(char32_t character, float pixels);

  TextureSet& texture() { return *texture_; }
  int generation() const { return generation_; }

 private:
  static constexpr int smallest = 512, largest = 2048, edge = 2;
  static constexpr float largestLetter = 96;

  GlyphAtlas() { renew(smallest); }
  void renew(int side);
  bool place(int width, int height, int& x, int& y);

  // Rows of letters of about the same height.
  struct Shelf {
    int y, height, used;
  };
  std::vector<Shelf> shelves_;
  int bottom_ = 0;
  int side_ = 0;
  int generation_ = 0;
  Ref<TextureSet> texture_;
  std::unordered_map<uint64_t, Letter> letters_;
};
