#pragma once
#include "data/record/EquipVO.h"
#include "game/Request.h"
#include "item/ItemAt.h"

// What can be done to a piece, worn or in the bag. The server is asked, and need not tell of the piece again:
// as soon as it agrees the piece is changed here, too, and whoever wanted it is told.
namespace Forge {

EquipVO* piece(const ItemAt& at);  // what lies there, if it is still of that kind; null: it has gone

// By one star, or it fails. `safe`: then no place for a star closes.
Request& enhance(const ItemAt& at, bool safe, Handler<bool> told = {});
Request& openPlace(const ItemAt& at, Handler<> told = {});  // one that has closed
Request& handOn(const ItemAt& from, const ItemAt& to, Handler<> told = {});
Request& wash(const ItemAt& at, int times, Handler<> told = {});
Request& infuse(const ItemAt& at, Handler<> told = {});
Request& drain(const ItemAt& at, Handler<> told = {});

}  // namespace Forge
