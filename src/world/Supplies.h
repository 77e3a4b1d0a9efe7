#pragma once
#include "quest/TaskTrackItemVO.h"

struct PropsVO;

// Some quests are done by wearing or reading something, and that may have been thrown away.

struct Outfit {
  int level = 0, pieces = 0;  // so many of at least that level are worn; no pieces: nothing is wanted
};
Outfit outfitOf(const TaskTrackItemVO& quest);  // "equip_60_2" in its row

// Reading or wearing it, or what is in it, brings that quest on.
bool serves(const PropsVO& item, const TaskTrackItemVO& quest);

// To whom has what such a quest needs. None while the bag holds something for it, or if it is no such quest.
TaskUtil::Route supplierOf(const TaskTrackItemVO& quest);

// The beast in the open from which he learns most, and that he is a match for.
TaskUtil::Route prey();
