#pragma once
#include "realm/Realm.h"

// Quests in which other rules have their say. `realm.did(guest, "accept", id)` tells of each that somebody
// took on, "quit" of one that he gave up.
namespace Quests {
void offer(Realm& realm, Guest& guest, int id);  // it waits for his word; nothing while he has it
void end(Realm& realm, Guest& guest, int id);
int state(Realm& realm, Guest& guest, int id);  // as in TaskConfig; -1: he has it not

// Who may take on one of a kind: 0, or why not.
void bars(int kind, int (*bar)(Character& me, int quest));

// The same before one is handed in.
void pays(int kind, int (*pay)(Character& me, int quest));

// What those of a kind give in place of what their row says: {"award_item", "award_num"}.
void awards(int kind, Value (*award)(Character& me));
}  // namespace Quests
