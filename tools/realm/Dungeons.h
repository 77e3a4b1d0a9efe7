#pragma once
#include "Crowd.h"
#include "Realm.h"

void dungeonRules(Realm& realm, Ref<Crowd> crowd);
