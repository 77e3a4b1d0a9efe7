#pragma once
#include "base/EventControl.h"

namespace EventControl {
inline constexpr Event<bool> MobileKuaFu{"MobileKuaFu"};  // whether the frame of play is shown whole
}  // namespace EventControl

// What a scene change means for the shared state, before anything of the scene is there.
namespace MapChange {
void change(int scene);
}
