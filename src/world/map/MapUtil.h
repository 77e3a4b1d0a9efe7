#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/Geometry.h"

// Cells, places and directions of the map, and what the tables say of scenes. The current scene and the own
// cell are those of UserData. Directions: 1 up, then clockwise to 8.
namespace MapUtil {

// Cells and places
Point getRealPosition(Point cell);         // the middle of the cell, in pixels
Point getPosition(Point place);            // the cell that it lies in
double getPathDistance(Point a, Point b);  // the longer way of the two axes, and a half where both differ
bool canReach(Point a, Point b, int distance);
bool isInview(Point cell, int rangeX, int rangeY);  // of the own cell
Point getNearest(Point from, Point to);             // the first cell that is free from `to` back to `from`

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

// The current scene
std::vector<Point> getAnquan();  // cells that mark its safe zones
bool issafety(Point cell);
std::string getMapmusic();      // of the part that it is in; "" when that has none of its own
bool ISaddCLOSE(bool players);  // other players, or monsters and the like, are in the way

// Whether the own character is experienced enough for a scene; else the player is told.
bool canEnterScence(int scene);

// The scenes to pass from one to another, with the last and without the first; none when no exits lead there.
std::optional<std::vector<int>> findMapPath(int from, int to);
std::optional<Point> getExitPoint(int to, int scene);  // the cell of that exit of the scene

// Kinds of scenes
enum Type { MAP_DUPLICATE = 2, MAP_WAR, MAP_FACTION };
inline int getScenceType(int scene) { return scene / 10000; }
inline bool isBaseScene(int scene) { return scene < 20000; }
int getParentScene(int scene);    // which is served for it, see SceneLine
bool isDuplicate(int scene = 0);  // a dungeon; 0: the current scene
bool isBoosMap(int scene);
bool anDianTask(int scene);
bool isChangeLineMap(int scene);  // the player chooses the line
bool isMainCity(int scene);
bool isNotRemoveSc();  // everybody in the current scene is in view
bool isMofang(int scene);
bool isMofangNo(int scene);
bool iswakuang(int scene);
bool isDaojishi(int scene);
bool isXianYou(int scene);
bool isRenwuDupScene(int scene);
bool isNoPKditu(int scene);
bool isDigong(int scene);
bool isGuaji(int scene);  // characters that stand idle begin to fight
bool isNotShowFly(int scene);

}  // namespace MapUtil
