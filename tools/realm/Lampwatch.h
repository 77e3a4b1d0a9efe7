#pragma once
#include "realm/Crowd.h"
#include "realm/Realm.h"

// The lamps are kept alight against thieves who come wave after wave, see the table "tafang".
constexpr int lampDungeon = 20900;
constexpr int lampPractice = 20800;  // a smaller one, for nothing: "tafang_yindao"
int enterLampwatch(Realm& realm, Crowd& crowd, Guest& guest, int dungeon);
int lampRewardOf(const Character& me);  // the experience that waits for it
