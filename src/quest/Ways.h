#pragma once
#include <string_view>

// Whether the way that a table names, see TaskUtil::go, leads anywhere by now: that window exists, or whoever
// stands there has something for the player. What waits for a feature that is still missing is not shown.
bool leadsSomewhere(std::string_view way);

// Whether the player has come far enough for the window and the tab that a link names. Else he reads what he
// lacks.
bool mayFollow(std::string_view window, int tab);
