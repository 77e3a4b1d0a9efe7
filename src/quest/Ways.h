#pragma once
#include <string_view>

// Whether the way that a table names, see TaskUtil::go, leads anywhere by now: that window exists, or whoever
// stands there has something for the player. What waits for a feature that is still missing is not shown.
bool leadsSomewhere(std::string_view way);
