#pragma once
#include "quest/TaskTrackItemVO.h"

namespace EventControl {
inline constexpr Event<TaskTrackItemVO> showTaskWays{"showTaskWays"};  // offers the ways to go on with it
}
