#pragma once
#include <fmt/format.h>

#include "data/text/ErrorUtil.h"

// Colours of items by their quality, and colours as texts.
namespace ColorUtil {

// As the theme names them: enough, gained, safe; too few, lost, in danger; and what is off, away or still to
// come.
inline constexpr uint32_t good = 0x9be8c6, danger = 0xffab93, off = 0xb0a0a2;

// Rims of slots, and names of what lies on the ground.
inline uint32_t quality(int quality) {
  constexpr uint32_t colors[] = {0xD8CEC4, 0x72CF7E, 0x58BFE6, 0xBF7CEC, 0xF5A347, 0xF0574A};
  return colors[quality > 0 && quality < 6 ? quality : 0];
}
inline const std::vector<std::string>& EQCOLORNAME() { return ErrorUtil::getArray(10117); }

inline std::string getColorStr(uint32_t color) { return fmt::format("#{:x}", color); }
inline std::string getColorStr1(uint32_t color) { return fmt::format("0x{:x}", color); }

}  // namespace ColorUtil
