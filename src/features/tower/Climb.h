#pragma once
#include "base/EventControl.h"

// What the player wants of the tower.
constexpr const char* towerWindow = "ZiziRuviZi";
constexpr Event<int> s_tongtianjoin{"s_tongtianjoin"};        // that floor
constexpr Event<> s_tongtiannext{"s_tongtiannext"};           // the one above
constexpr Event<> s_tongtiantuichu{"s_tongtiantuichu"};       // out
constexpr Event<int> s_tongtiansaodang{"s_tongtiansaodang"};  // the rewards of all floors up to that one
