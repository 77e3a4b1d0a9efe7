#pragma once
#include <string_view>

// What the own character has unlocked, by the tables "newdialog", for windows and the buttons that lead to
// them, and "system_open", for their tabs.
namespace GongnengIsOpen {

bool isOpenlvl(std::string_view window);  // by its level; else the player is told which one it takes
// Opens a window, or tells what the character still lacks for it: a level, a rebirth, a quest. One that the
// table does not know stays closed.
void OpenModler(std::string_view window, int tab = 0);
bool isYijingkaiqi(std::string_view button);
// One without a row may always be pressed. Else the player reads what it takes.
bool mayPress(std::string_view button, bool tell = true);
bool IssystemOpen(std::string_view window, int tab);

}  // namespace GongnengIsOpen
