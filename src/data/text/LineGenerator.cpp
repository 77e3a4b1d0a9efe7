#include "data/text/LineGenerator.h"

#include <cstdlib>
#include <utility>

void LineGenerator::start(Point from, Point to) {
  int dx = int(to.x) - int(from.x), dy = int(to.y) - int(from.y);
  major_ = int(from.x);
  minor_ = int(from.y);
  steep_ = std::abs(dy) > std::abs(dx);
  if (steep_) {
    std::swap(dx, dy);
    std::swap(major_, minor_);
  }
  majorStep_ = dx > 0 ? 1 : -1;
  minorStep_ = dy > 0 ? 1 : -1;
  length_ = std::abs(dx);
  rise_ = std::abs(dy);
  error_ = 2 * rise_ - length_;
  step_ = 0;
}

Point LineGenerator::next(int dist) {
  Point cell{double(major_), double(minor_)};
  if (steep_) std::swap(cell.x, cell.y);
  if (step_ == length_) {
    ++step_;
    return cell;
  }
  for (; dist > 0 && step_ < length_; --dist, ++step_) {
    if (error_ >= 0) {
      minor_ += minorStep_;
      error_ -= 2 * length_;
    }
    major_ += majorStep_;
    error_ += 2 * rise_;
  }
  return cell;
}
