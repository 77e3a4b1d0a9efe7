#pragma once
#include "data/text/ErrorUtil.h"

namespace FamilyUtil {
// What a post of the guild is called: 0 the leader's.
inline std::string getStateName(int state) { return ErrorUtil::getArray(10146)[size_t(state)]; }
}  // namespace FamilyUtil
