#pragma once
#include <optional>
#include <vector>

#include "base/Geometry.h"

// What a scene is, and what the tables allow in it. The current one is that of UserData.
namespace SceneKind {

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
bool ISaddCLOSE(
    bool players);  // in the current scene other players, or monsters and the like, are in the way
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

// Whether the own character is experienced enough for a scene; else the player is told.
bool canEnterScence(int scene);

// The scenes to pass from one to another, with the last and without the first; none when no exits lead there.
std::optional<std::vector<int>> findMapPath(int from, int to);
std::optional<Point> getExitPoint(int to, int scene);  // the cell of that exit of the scene

}  // namespace SceneKind
