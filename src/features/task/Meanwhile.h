#pragma once
#include <string>

#include "quest/TaskTrackItemVO.h"

// What there is to do while the next quest of the main line waits for a level: the first of the day's deeds
// that is open, makes him stronger and is not done, and beasts when all of them are.
namespace Meanwhile {

bool waits(const TaskTrackItemVO& quest);  // is that quest, and there is something to do
std::string words();
void go();

}  // namespace Meanwhile
