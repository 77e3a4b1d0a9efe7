#pragma once
#include "base/EventControl.h"
#include "game/GlobalVar.h"

namespace EventControl {
inline constexpr Event<> MobileKuaFuExitBattleground{"MobileKuaFuExitBattleground"};  // out of `inside`
}

// Battles of players of several servers, who are matched first: 3 against 3, or all against all. Whoever
// leads through them fills these.
namespace Match {
inline int& asked = GlobalVar::fresh(0);   // the battleground that others are looked for; 0: none
inline int& inside = GlobalVar::fresh(0);  // the one that the own character is in

// Nobody waits for it elsewhere. `tell`: else the player reads why he must stay.
bool free(bool tell = true);
}  // namespace Match
