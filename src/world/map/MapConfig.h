#pragma once
#include "base/Geometry.h"

// A scene is a grid of cells, counted from its upper left corner. Cells are Points with whole numbers; so are
// places in the map's pixels, whose y grows downward. MapUtil turns the one into the other.
struct MapConfig {
  static constexpr int cellWidth = 60, cellHeight = 40;  // in pixels
  static constexpr double cellLen = 72.11102550927978;   // their diagonal

  // Flags of cells; every other one reads like FLAG_WALK.
  enum Flag {
    FLAG_WALK,
    FLAG_CLOSE,
    FLAG_ALPHA
  };  // free; blocked; free, and who stands there is half hidden

  inline static int xLen = 0, yLen = 0;  // columns and rows of the current scene

  // One step by direction, in cells and in pixels: 1 up, then clockwise to 8.
  static constexpr Point STEPS[] = {{}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}};
  static constexpr double walkStepDistance[] = {0,          cellHeight, cellLen,   cellWidth, cellLen,
                                                cellHeight, cellLen,    cellWidth, cellLen};
};
