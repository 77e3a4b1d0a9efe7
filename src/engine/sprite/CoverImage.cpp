#include "engine/sprite/CoverImage.h"

#include "engine/Engine3D.h"
#include "engine/QuadPainter.h"

CoverImage::CoverImage() {
  material = QuadPainter<CoverImage>::shared();
  drawable = Drawable3D::DEF;
}

void CoverImage::loadImage(const std::string& key, int index) {
  auto arrived = [this](AssetLoader& loader) {
    texture_ = loader.texture;
    texture_->numbers = true;
  };
  Engine3D::io.loadAtfTexture(key, on(this, arrived), true, index);
}

void CoverImage::draw(QuadBatch& quads) {
  if (!texture_ || !texture_->update(*Instance3D::current)) return;
  const auto& place = worldMatrix().m;
  float across = 1 / float(pixel * texture_->textureWidth());
  float down = -1 / float(pixel * texture_->textureHeight());  // the world's y grows upward
  quads.cover = {texture_, {across, down, -place[12] * across, -place[13] * down}};
}

void CoverImage::dispose() {
  texture_ = nullptr;
  GameObject3D::dispose();
}
