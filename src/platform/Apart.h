#pragma once
#include <functional>
#include <optional>

#include "base/Bytes.h"

// For libraries that strangers' files can break: the work runs in a process of its own, which can do nothing
// but compute. It fills the result and tells whether it could. None when it failed, crashed or did not end.
std::optional<Bytes> computeApart(size_t size, const std::function<bool(uint8_t* result)>& work);
