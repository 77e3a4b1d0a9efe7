#pragma once
#include <functional>

#include "world/map/AStar.h"

// The walk grid of the current scene: where one can stand, and how to get there.
//   if (MapData::getInstance().isWalk(cell)) ...
class MapData {
 public:
  static MapData& getInstance();

  // Takes over a walk-grid file, deflated or not. False, and nothing changes, when it is cut short.
  bool setPathDataBa(ByteView file);

  int getFlag(Point cell) const;  // MapConfig's; -1 outside the grid
  bool isAlpha(Point cell) const;
  bool isWalk(Point cell) const;       // free, and nobody stands there
  bool isWalkpoint(Point cell) const;  // nobody stands there

  // From cell to cell, both in it. Where the end cannot be reached it leads as near as the search got; it is
  // empty when there is no way at all. `limit` bounds the search: 0 does not, a thousand are quickly looked
  // at. It avoids the `closed` cells, unless it shall end on one.
  std::vector<Point> findPath(Point end, Point start, int limit = 0, std::vector<Point> closed = {});

  // Who is in the way. The actor manager tells of the living actors in view whose kind the scene lets block,
  // without the own character.
  struct Blocker {
    Point cell, walkEnding;  // where it is, and where its walk will end
  };
  std::function<std::vector<Blocker>()> blockers;

 private:
  Bytes flags_;  // down the columns
  AStar finder_;
};
