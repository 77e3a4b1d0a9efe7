#pragma once
#include "base/Result.h"
#include "base/Value.h"

Result<Value> readJson(std::string_view text);

// Members keep their order. `indent` blanks a level give a text for people, 0 one line. Bytes, objects of the
// program and numbers that JSON does not know become null.
std::string writeJson(const Value& value, int indent = 0);
