#pragma once
#include "game/Request.h"

// What a window wants to know of others, or what can be done twice without harm. When the line breaks before
// the answer has come, it is asked for once more as soon as the game goes on.
//   askSurely(SimpleCmd(101402).write(type).write(faction), told).quiet();
Request& askSurely(const SimpleCmd& cmd, const Handler<SimpleMsg&>& told, const Handler<int>& refused = {});
