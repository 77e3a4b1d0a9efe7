#include "update/RBPDecoder.h"

bool RBPDecoder::readLine() {
  if (waiting_.size() - used_ < needLen_) {
    waiting_.erase(waiting_.begin(), waiting_.begin() + long(used_));
    used_ = 0;
    return false;
  }
  ByteReader reader(ByteView(waiting_).subspan(used_, needLen_));
  used_ += needLen_;
  position_ += needLen_;
  lastField_ = next_;
  switch (next_) {
    case Field::nameLength:
      needLen_ = reader.u16();
      next_ = Field::name;
      break;
    case Field::name:
      fileName_ = reader.text(needLen_);
      needLen_ = 4;
      next_ = Field::size;
      break;
    case Field::size:
      needLen_ = reader.u32();
      next_ = Field::content;
      break;
    case Field::content:
      content_.assign(waiting_.begin() + long(used_ - needLen_), waiting_.begin() + long(used_));
      needLen_ = 2;
      next_ = Field::nameLength;
      break;
  }
  return true;
}
