#pragma once
#include <string>
#include <string_view>
#include <unordered_map>

struct TextHash : std::hash<std::string_view> {
  using is_transparent = void;
};

// A table by name that is asked with any text, without a copy of it.
template <class T>
using ByText = std::unordered_map<std::string, T, TextHash, std::equal_to<>>;
