#pragma once
#include "data/record/DragVO.h"

// Tells the player what an item, a gem or a skill is, beside what is worn in its place, and what can be done
// with it. The next tap closes it, wherever it lands. Slots do this by themselves.
namespace TipUIManager {
void show(const Ref<DragVO>& record, bool buttons = true);
void removeTips();
}  // namespace TipUIManager
