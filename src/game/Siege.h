#pragma once
#include <array>
#include <string>

#include "base/EventControl.h"
#include "data/RunningGame.h"

namespace EventControl {
inline constexpr Event<> cityAsked{"cityAsked"};  // who holds it now?
inline constexpr Event<> cityTaken{"cityTaken"};  // another guild holds the royal city, or the first is known
}  // namespace EventControl

// Which guild holds the royal city, and when it was last applied for. The server is asked in each scene.
namespace Siege {
const RunningGame::Siege& now();

struct Owner {
  std::string guild, lord;
  std::array<Int64, 5> officers;  // who leads it, two deputies, two elders; zero: nobody
  bool rewarded = false;          // the own character has had today's reward
};
Owner& owner();
}  // namespace Siege
