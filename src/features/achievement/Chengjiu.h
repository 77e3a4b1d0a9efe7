#pragma once
#include "base/EventControl.h"

// What the pages of the window have in common.
namespace Chengjiu {
inline constexpr const char* window = "chengjiu";
enum Tab { groups, medal };
inline constexpr Event<int> show{"chengjiu_show"};  // somebody wants to see that group
void showGroup(int group);
}  // namespace Chengjiu
