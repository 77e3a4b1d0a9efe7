#pragma once
#include "data/table/TableKey.h"

// Skills and items that cannot be used again yet, by their ids. Whoever shows one asks in each frame.
namespace CoolManager {
void StartCool(const TableKey& id, int milliseconds);  // 0 starts nothing
bool isCool(const TableKey& id);
int left(const TableKey& id);        // milliseconds
double percent(const TableKey& id);  // of the time that is over; 1 when it can be used
void clearCool(const TableKey& id);
}  // namespace CoolManager
