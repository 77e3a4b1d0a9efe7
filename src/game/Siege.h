#pragma once
#include "base/EventControl.h"
#include "data/RunningGame.h"

namespace EventControl {
inline constexpr Event<> cityTaken{"cityTaken"};  // another guild holds the royal city, or the first is known
}

// Which guild holds the royal city, and when it was last applied for. The server is asked in each scene.
namespace Siege {
const RunningGame::Siege& now();
}
