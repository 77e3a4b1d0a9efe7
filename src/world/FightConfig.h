#pragma once
#include "base/EventControl.h"
#include "base/Int64.h"
#include "data/UsData.h"

namespace EventControl {
// Who is selected, for the portraits: another player, a boss; null when it is somebody else, or nobody.
inline constexpr Event<Ref<UsData>> Click_other{"Click_other"};
inline constexpr Event<Ref<AnData>> Click_Boss{"Click_Boss"};
}  // namespace EventControl

// Whom the own character has chosen. He wears a ring at his feet.
namespace FightConfig {
Int64 selectID();       // zero: nobody
void select(Int64 id);  // anybody in the scene but oneself
inline void clearSelectID() { select({}); }
}  // namespace FightConfig
