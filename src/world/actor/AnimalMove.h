#pragma once
#include <vector>

#include "base/Geometry.h"

class Animal;

// Takes a living actor from cell to cell.
class AnimalMove {
 public:
  explicit AnimalMove(Animal& animal) : animal_(animal) {}

  std::vector<Point> paths;                      // the cells that come next
  void append(const std::vector<Point>& cells);  // what the server tells of others

  void frameScript(double milliseconds);  // since the last frame

  // After this step the way goes on to that cell: heads there at once. The step still takes its time, for the
  // server counts cells.
  void turnTo(Point cell);
  // The server wants it there: slides, or jumps when that is far.
  void settle(Point cell);
  void flyto(Point cell);  // is thrown there, or charges

  bool stepping() const { return left_ > 0; }
  void dispose();  // stops where it is

 private:
  bool nextStep();
  double cellTime() const;
  void slide(Point cell, double milliseconds);
  void course(Point to, double milliseconds);

  Animal& animal_;
  double left_ = 0;    // milliseconds of this step
  double late_ = 0;    // by which each step is shorter, to catch up with the server
  double waited_ = 0;  // since the last step
  bool turned_ = false;
  // The straight line that it is on, and what is left of it.
  Point from_, to_;
  double courseTime_ = 0, courseLeft_ = 0;
};
