#pragma once
#include "realm/Crowd.h"
#include "realm/Realm.h"

// The lamps are kept alight against thieves who come wave after wave, see the table "tafang".
constexpr int lampDungeon = 20900;
int enterLampwatch(Realm& realm, Crowd& crowd, Guest& guest);
int lampRewardOf(const Character& me);  // the experience that waits for it
