#pragma once
#include "data/table/TableKey.h"

// What living actors do.
namespace AnConst {

enum Action { STAND, WALK, RUN, DIE, HURT, TOFIGHT, ATTACK, Magic, FLY, Creat, waKuang, YUNXUAN };

inline bool isAttack(int action) { return action >= ATTACK && action <= FLY; }
inline bool isMoving(int action) { return action == WALK || action == RUN || action == FLY; }

// Milliseconds that a picture of the movement stays; bodies of AnCategory::NPC have times of their own.
int frameTime(std::string_view category, int action);

bool Nodir(const TableKey& model);  // looks the same from all sides

}  // namespace AnConst
