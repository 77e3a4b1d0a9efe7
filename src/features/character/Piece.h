#pragma once
#include "base/Value.h"
#include "data/text/ColorUtil.h"

// How a list of things to wear tells what the own character has of them.
inline Value stateOf(bool has, bool worn) {
  return Value::object({{"text", worn  ? "已穿戴"
                                 : has ? "已拥有"
                                       : "未获得"},
                        {"color", worn  ? ColorUtil::good
                                  : has ? 0xf6cf7c
                                        : 0x8d7c80}});
}
