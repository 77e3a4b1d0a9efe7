#pragma once
#include <string>

// After the story: what comes at the next levels, and who waits for the player as soon as he has one of them.
// In the tracker it comes after what every day brings.
namespace Ahead {

inline constexpr int quest = 400000007;

void follow();        // once the main line is over
std::string when();   // tomorrow, or today when it is there
std::string title();  // "52级 练功场", or without its level when it is there and he has not been shown it
std::string words();  // to whom, or what to do until then
void go();            // there
void met(int npc);    // he has found the way by himself

}  // namespace Ahead
