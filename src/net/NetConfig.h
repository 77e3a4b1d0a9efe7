#pragma once
#include <string>

#include "base/Handler.h"

// Lets the test window of game masters watch attacks on the wire: a line for each head and each body.
namespace NetConfig {
inline Handler<std::string> outputFun;  // nobody watches unless it is set
}
