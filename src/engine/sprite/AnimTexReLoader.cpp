#include "engine/sprite/AnimTexReLoader.h"

#include "engine/Engine3D.h"
#include "format/ReadObj.h"
#include "platform/Worker.h"

void AnimTexReLoader::reload(TextureSet& texture) {
  texture_ = &texture;
  Engine3D::io.reload(url_, index_, on<&AnimTexReLoader::loaded>(this));
}

void AnimTexReLoader::loaded(Result<Bytes>& file) {
  auto bytes = std::make_shared<Bytes>(file ? std::move(*file) : Bytes());
  auto unpack = [bytes] {
    ReadObj::unpackOBJ(*bytes);
    *bytes = ReadObj::takeTexture(*bytes);
  };
  Worker::run(unpack, on(this, [this, bytes] {
    if (texture_) texture_->restore(std::move(*bytes));
  }));
}
