#pragma once
#include "base/EventControl.h"

constexpr Event<> UPDATE_BIND_STATE{"UPDATE_BIND_STATE"};  // the player has just said who brought him
