#pragma once
#include "realm/Crowd.h"
#include "realm/Realm.h"

void writeGuild(SimpleCmd& to, const Value& role);                      // which one somebody belongs to
bool atWar(const Realm& realm, const Value& role, const Value& other);  // their guilds are
