#pragma once
#include "base/Value.h"

// One frame of a movement, whose values are lists with a number for each frame, or one number for all.
class Pose {
 public:
  Pose(const Value& movement, int frame) : movement_(movement), frame_(frame) {}

  double operator[](std::string_view what) const {
    const Value& value = movement_[what];
    return value.isList() ? value[size_t(frame_)].d() : value.d();
  }

 private:
  const Value& movement_;
  int frame_;
};
