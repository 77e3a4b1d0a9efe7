#pragma once
// What most tests read, compiled once.
#include "base/common.h"
#include "support/support.h"
