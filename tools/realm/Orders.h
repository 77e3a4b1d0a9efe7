#pragma once
#include "realm/Realm.h"

// Ingots for real money, which nobody takes here: an order counts as paid. The ingots come by themselves,
// also to who is away meanwhile, and once, however often the payment is reported. Gives the order's number;
// "" when nothing can be bought.
std::string order(Realm& realm, int64_t role, int yuan);
