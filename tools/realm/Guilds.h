#pragma once
#include "Crowd.h"
#include "Realm.h"

void writeGuild(SimpleCmd& to, const Value& role);  // which one somebody belongs to
