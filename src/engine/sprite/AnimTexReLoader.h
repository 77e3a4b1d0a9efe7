#pragma once
#include "base/Result.h"
#include "engine/TextureSet.h"

// Brings back the atlas of an animation, which lies inside the animation's own file.
class AnimTexReLoader : public TexReLoader {
 public:
  explicit AnimTexReLoader(std::string url, int index = 0) : url_(std::move(url)), index_(index) {}
  void reload(TextureSet& texture) override;

 private:
  void loaded(Result<Bytes>& file);

  std::string url_;
  int index_;  // in the asset queue
  Weak<TextureSet> texture_;
};
