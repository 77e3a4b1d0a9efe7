#pragma once
#include <string_view>

// Whether the way that a table names, see TaskUtil::go, leads anywhere by now: that window exists, or whoever
// stands there has something for the player. What waits for a feature that is still missing is not shown.
bool leadsSomewhere(std::string_view way);

// Two activities are known by their names, whatever way their table gives: who goes to rob carts is offered
// none, once, and who looks for beasts underground chooses among the teleports. True: that is open now.
bool opensByName(std::string_view activity);

// Whether the player has come far enough for the window and the tab that a link names. Else he reads what he
// lacks.
bool mayFollow(std::string_view window, int tab);
