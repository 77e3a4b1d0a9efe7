#pragma once
#include "base/Value.h"

// How a list of things to wear tells what the own character has of them.
inline Value stateOf(bool has, bool worn) {
  return Value::object({{"text", worn  ? "已穿戴"
                                 : has ? "已拥有"
                                       : "未获得"},
                        {"color", worn  ? "0x9be8c6"
                                  : has ? "0xf6cf7c"
                                        : "0x8d7c80"}});
}
