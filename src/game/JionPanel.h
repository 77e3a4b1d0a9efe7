#pragma once
#include "base/EventControl.h"
#include "game/GlobalVar.h"

namespace EventControl {
inline constexpr Event<int> sendawardgiftdata{"sendawardgiftdata"};  // asks for a block again
inline constexpr Event<int> upopentimedata{"upopentimedata"};        // a block has come
}  // namespace EventControl

// Blocks of settings that the server sends, by group: which events run, what they cost and give. A feature
// names those that it reads, `Feature().block(group)`, and they are asked for as the character enters the
// game. A block or an entry that has not come is none.
namespace JionPanel {
const Value& getOpenFunction(int group);  // all of a block
const Value& entry(int group, int id);

inline const Value& getAwardObj(int activity) { return entry(GlobalVar::LUA_FULIDATING_DATA, activity); }
inline const Value& getOpenKaifu(int event) { return entry(GlobalVar::LUA_KAIFUOPEND, event); }
inline const Value& getOpenKaifuFuli(int event) { return entry(GlobalVar::LUA_KAIFUFULI, event); }
inline const Value& getJieRiById(int event) { return entry(GlobalVar::LUA_ACTIVITY[2], event); }
}  // namespace JionPanel
