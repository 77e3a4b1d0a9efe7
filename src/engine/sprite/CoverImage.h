#pragma once
#include <string>

#include "engine/GameObject3D.h"
#include "engine/IO.h"
#include "engine/QuadBatch.h"

// What stands upright in the picture of a map: it hides those who are drawn after it and stand behind it.
// QuadBatch::Cover says what is in its texture. Its place is the upper left corner of the map.
class CoverImage : public GameObject3D {
 public:
  CoverImage();

  static constexpr int pixel = 4;  // of the texture: so many pixels of the map, across and down
  void loadImage(const std::string& key, int index = 0);

  void draw(QuadBatch& quads);  // for its material
  void dispose() override;

 private:
  Ref<TextureSet> texture_;
};
