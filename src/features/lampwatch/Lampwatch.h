#pragma once
#include "base/EventControl.h"
#include "data/table/Definitions.h"

// The lamps are kept alight against thieves who come wave after wave.
namespace Lampwatch {
constexpr int dungeon = 20900, scene = 20901, keeper = 800500362, city = 10300;
inline const Value& table(std::string_view part) { return Definitions::getJson("tafang")[part]; }
}  // namespace Lampwatch
