#pragma once
#include "game/ErrAlert.h"

namespace EventControl {
inline constexpr Event<std::string> receivePrompt{"receivePrompt"};  // for the list of gains and changes
// The server tells everybody that something happened, with the numbers and texts of its notice in order. For
// those that have more to do than to let it be read.
inline constexpr Event<int, Value> serverNotice{"serverNotice"};
}  // namespace EventControl

// What the own character gains and loses, and news of team, friends and guild.
//   SystemMagess::push("经验 +500");
namespace SystemMagess {
inline void push(const std::string& text) { SendEvent(EventControl::receivePrompt, text); }
inline void ShenluPush(const std::string& text) { ErrAlert::Alert(text); }
}  // namespace SystemMagess
