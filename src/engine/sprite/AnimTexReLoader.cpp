#include "engine/sprite/AnimTexReLoader.h"

#include "engine/Engine3D.h"
#include "format/ReadObj.h"

void AnimTexReLoader::reload(TextureSet& texture) {
  texture_ = &texture;
  Engine3D::io.reload(url_, index_, on<&AnimTexReLoader::loaded>(this));
}

void AnimTexReLoader::loaded(Result<Bytes>& file) {
  if (!texture_) return;
  Value animation = file ? ReadObj::readOBJ(*file) : Value();
  ByteView atlas = animation["info"]["tex"].bytes();
  texture_->restore({atlas.begin(), atlas.end()});
}
