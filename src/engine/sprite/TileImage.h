#pragma once
#include <array>
#include <string>

#include "engine/GameObject3D.h"
#include "engine/IO.h"
#include "engine/QuadBatch.h"

// A tile of the ground. Its place is its middle, and y grows downward, like that of its layer. Until its own
// picture is there it shows its part of a small picture of the whole map.
class TileImage : public GameObject3D {
 public:
  TileImage(double width, double height);  // a width of 0 takes the size of the picture

  void loadImage(const std::string& key, bool useAtf = true, bool cache = false, int index = 0);
  bool loadError = false;       // the picture cannot be had for now
  Ref<AssetLoader> testloader;  // to move the request within the queue; null when there is none

  double width, height;
  Ref<TileImage> mosaicImage;              // stands in for this one
  std::array<float, 4> uv = {1, 1, 0, 0};  // the part of the texture: scale of u and v, then their offsets
  bool repeat = false;    // the texture goes on beyond its edge, so that a scale of 3 shows it three times
  bool smoothing = true;  // between its pixels

  TextureSet* texture() const { return texture_; }  // null until it is there

  void draw(QuadBatch& quads);  // for its material
  void dispose() override;

 private:
  bool draw(QuadBatch& quads, const Node3D& place);
  void arrived(AssetLoader& loader);

  Ref<TextureSet> texture_;
};
