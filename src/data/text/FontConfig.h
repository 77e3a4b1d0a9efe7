#pragma once
#include "data/text/ErrorUtil.h"

namespace FontConfig {
// The typeface of quests, and of people who speak of them; a name of Font::named().
inline std::string BASE_LENG() { return ErrorUtil::get(10053); }
}  // namespace FontConfig
