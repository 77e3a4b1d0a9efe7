#pragma once
#include <cstdint>
#include <vector>

#include "base/Bytes.h"
#include "base/Geometry.h"

// Looks for a walk over a grid, quickly rather than exactly: each step costs the same, a diagonal one too,
// and leads between two walls that touch at a corner.
class AStar {
 public:
  // A cell is a wall where its flag is MapConfig::FLAG_CLOSE. Flags go down the columns.
  void load(int columns, int rows, ByteView flags);

  // True when the end was reached. Else `path` leads to the cell nearest to it that was found. `limit` bounds
  // the cells that are looked at, 0 does not; `closed` are walls for this one search.
  bool findPath(Point from, Point to, int limit = 0, const std::vector<Point>& closed = {});

  std::vector<Point> path;  // from the first cell to the last, both in it; empty when there is none

 private:
  struct Node {
    int32_t closed = 0;   // the search in which it is a wall
    int32_t version = 0;  // the last search that saw it, which knows the rest
    int32_t f = 0;        // steps from the start and, estimated, to the end
    int32_t parent = 0;
  };
  int indexOf(Point cell) const;  // 0, a wall, outside the grid
  void numberAreas();
  // The node of an area that is nearest to one elsewhere, and of those the one nearest to `from`.
  int nearestIn(int area, int node, int from) const;
  void insert(int node);
  int takeFirst();

  // The grid has a wall around it, so that every cell has eight neighbours.
  int columns_ = 0, rows_ = 0;
  std::vector<Node> nodes_;
  std::vector<int> areas_;  // by node: cells with a way between them share a number, walls have 0
  std::vector<int> open_;   // a heap of nodes by f, from 1 on
  int version_ = 0;
};
