#pragma once
#include "realm/Crowd.h"
#include "realm/Realm.h"

int enterDungeon(Realm& realm, Crowd& crowd, Guest& guest, int id);  // 0, or why not
int mayEnter(Character& me, int id);                                 // the same, and nothing happens
void countDungeon(Character& me, int id);                            // one more today
