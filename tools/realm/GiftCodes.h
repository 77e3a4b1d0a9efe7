#pragma once
#include "realm/Realm.h"

// What the web service says to who brings a gift code: 0, and the gift comes by mail; -1 there is no such
// code, -2 he has used it, -3 he had another of its kind.
int redeem(Realm& realm, const WebServer::Query& query);
