#pragma once
#include "Crowd.h"
#include "Realm.h"

int enterDungeon(Realm& realm, Crowd& crowd, Guest& guest, int id);  // 0, or why not
