#include "ui/stage/HeXie.h"

#include "base/Log.h"
#include "base/Text.h"
#include "base/Type.h"

void HeXie::read(std::string_view parameter) {
  hexieArr.clear();
  auto parts = split(parameter, ",");
  for (size_t i = 0; i + 1 < parts.size(); i += 2) {
    Pattern pattern(parts[i], Pattern::ignoreCase);
    if (pattern)
      hexieArr.emplace_back(std::move(pattern), std::string(parts[i + 1]));
    else
      Log::warn("pattern of a replaced word refused", parts[i], pattern.error());
  }
}

std::string HeXie::hexie(std::string text) {
  for (const auto& [pattern, replacement] : hexieArr) text = pattern.replace(text, replacement);
  return text;
}

// For scripts.
static const Type& type = Type::add("HeXie").scripts().members<&HeXie::hexie>();
