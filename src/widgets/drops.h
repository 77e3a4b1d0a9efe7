#pragma once
#include "data/table/Tables.h"
#include "widgets/Basebox.h"

// What a beast may leave for somebody like the player, for lists with so many slots.
inline Value dropsOf(const TableKey& beast, int slots) {
  Value things = Items::fitting(Definitions::getDrop(beast)["show_item"], {});
  while (int(things.size()) > slots) things.erase(things.size() - 1);
  return things;
}
