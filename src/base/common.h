#pragma once
// Compiled once for all: what most files read. A change here compiles everything anew.
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/EventControl.h"
#include "base/Text.h"
