#pragma once
#include "data/RunningGame.h"

// Which guild holds the royal city, and when it was last applied for. The server is asked in each scene.
namespace Siege {
const RunningGame::Siege& now();
}
