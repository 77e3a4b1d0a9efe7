#pragma once
#include "realm/Crowd.h"
#include "realm/Realm.h"

void writeGuild(SimpleCmd& to, const Value& role);  // which one somebody belongs to
