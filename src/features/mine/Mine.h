#pragma once
#include <vector>

#include "base/EventControl.h"
#include "data/record/DragVO.h"

// What the own character has dug.
namespace Mine {

inline constexpr int scene = 16003, post = 366;
inline constexpr int buyer = 800500434;  // in the city

inline constexpr Event<int> s_wakuangcishu{"s_wakuangcishu"};  // how often may it dig today? 0
inline constexpr Event<int> r_wakuangcishu{"r_wakuangcishu"};  // that

std::vector<PropsVO*> ores();  // in the bag, that somebody buys
int64_t worth();               // of all these
int freeCells();
int uses();  // that the tools in the bag are still good for

}  // namespace Mine
