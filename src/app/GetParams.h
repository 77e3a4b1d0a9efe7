#pragma once
#include "base/Value.h"

// Applies the launch parameters, and later the entry of the chosen server, which has the same names: account,
// addresses, roots of the resources, and switches of engine and interface.
void GetParams(const Value& parameters);
