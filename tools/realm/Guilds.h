#pragma once
#include "Crowd.h"
#include "Realm.h"

void guildRules(Realm& realm, Ref<Crowd> crowd);
void writeGuild(SimpleCmd& to, const Value& role);  // which one somebody belongs to
