#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/Geometry.h"

// Cells, places and directions of the map. The current scene and the own cell are those of UserData.
// Directions: 1 up, then clockwise to 8.
namespace MapUtil {

// Cells and places
Point getRealPosition(Point cell);         // the middle of the cell, in pixels
Point getPosition(Point place);            // the cell that it lies in
double getPathDistance(Point a, Point b);  // the longer way of the two axes, and a half where both differ
bool canReach(Point a, Point b, int distance);
bool isInview(Point cell, int rangeX, int rangeY);  // of the own cell
Point getNearest(Point from, Point to);             // the first cell that is free from `to` back to `from`
// The nearest place from which the player sees both: neither covers the other. `least` to `most` cells to the
// left or right of him, and up to `high` above or below.
std::optional<Point> getBeside(Point him, Point from, int least, int most, int high);

// Directions
int getDirection(Point from, Point to);  // between cells; 2 when they are the same
int getDirByPixel(Point from, Point to);
int getArrowRotation(Point from, Point to);   // degrees: 180 up, 90 right, 0 down, 270 left
std::array<int, 4> getCanAttackDir(int dir);  // four: the one before it, itself, the two after it

// Where those who follow somebody stand: `back` cells behind him, then the others to its sides.
std::vector<Point> getpetendpoint(int dir, Point cell, int back, int followers, int side = 2);

// Where the upper left corner of a map is on the screen, so that `focus` is in its middle and nothing beside
// the map shows. A map smaller than the view stands in its middle.
Point GetMapOffPoint(double mapWidth, double mapHeight, Point focus, double viewWidth, double viewHeight);

std::vector<Point> getDoors();  // the cells of a maze that lead on

// Parts of the current scene
std::vector<Point> getAnquan();  // cells that mark its safe zones
bool issafety(Point cell);
std::string getMapmusic();  // of the part that it is in; "" when that has none of its own

}  // namespace MapUtil
