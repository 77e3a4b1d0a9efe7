#pragma once
#include <string>
#include <utility>
#include <vector>

#include "base/Pattern.h"

// Words that some channels may not show, and what stands in their place. Every text of a label goes through
// it.
namespace HeXie {
inline std::vector<std::pair<Pattern, std::string>> hexieArr;  // empty unless the launch parameter is given

// The launch parameter "hexie": a pattern, its replacement, the next pattern ..., with commas between them.
void read(std::string_view parameter);
std::string hexie(std::string text);
}  // namespace HeXie
