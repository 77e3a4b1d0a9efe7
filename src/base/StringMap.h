#pragma once
#include <string>
#include <string_view>
#include <unordered_map>

struct TextHash : std::hash<std::string_view> {
  using is_transparent = void;
};

// A hash map by text. It can be searched with any string_view, without a std::string made for that.
template <class T>
using StringMap = std::unordered_map<std::string, T, TextHash, std::equal_to<>>;
