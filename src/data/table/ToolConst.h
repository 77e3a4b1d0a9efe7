#pragma once

namespace ToolConst {
// The wing of the first level, which counts as worn when none is.
inline constexpr const char* oneLevelWing = "103201400";
}  // namespace ToolConst
