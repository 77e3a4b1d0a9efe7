#pragma once
#include "realm/Realm.h"

// A title that somebody has earned, also while he is away. Tables say which: the `title` of a quest, a
// battle, a floor of the tower. 0: there is none.
void giveTitle(Realm& realm, int64_t to, int title);
// One that a single person has: whoever had it has it no more. To 0: nobody has it now.
void passTitle(Realm& realm, int64_t to, int title);
