#pragma once
#include "Crowd.h"
#include "Realm.h"

void dungeonRules(Realm& realm, Ref<Crowd> crowd);
int enterDungeon(Realm& realm, Crowd& crowd, Guest& guest, int id);  // 0, or why not
