#pragma once
#include "data/table/TableKey.h"

// The voices of monsters: `sound_jid` of their record names five sounds with commas between them, "" for
// none.
namespace AnimalSonudControl {
enum Kind { LoadBody, Move, Attack, HURT, DIED };

void play(const TableKey& robot, Kind kind);  // unless it is heard already
}  // namespace AnimalSonudControl
