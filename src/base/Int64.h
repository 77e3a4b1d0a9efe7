#pragma once
#include <charconv>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// The id of a player, an item, a guild: 64 bits that travel as two halves, the low one first. Zero is nobody.
struct Int64 {
  uint32_t low = 0;
  uint32_t high = 0;

  static constexpr Int64 of(uint64_t value) { return {uint32_t(value), uint32_t(value >> 32)}; }
  static Int64 of(std::string_view text) {  // what toString() gives; zero for anything else
    uint64_t value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, 36);
    return of(error == std::errc() && end == text.data() + text.size() ? value : 0);
  }

  bool isZero() const { return !low && !high; }
  uint64_t value() const { return uint64_t(high) << 32 | low; }
  bool operator==(const Int64&) const = default;
  auto operator<=>(const Int64& other) const { return value() <=> other.value(); }

  // In base 36; the text by which an id is found in tables and messages.
  std::string toString() const {
    std::string text;
    for (uint64_t rest = value(); rest || text.empty(); rest /= 36)
      text.insert(text.begin(), "0123456789abcdefghijklmnopqrstuvwxyz"[rest % 36]);
    return text;
  }
};

template <>
struct std::hash<Int64> {
  size_t operator()(const Int64& id) const { return std::hash<uint64_t>()(id.value()); }
};
