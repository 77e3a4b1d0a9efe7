#pragma once
#include <algorithm>
#include <limits>
#include <string>
#include <type_traits>

#include "base/Value.h"

// Between C++ types and Value, for whatever is reached by name: events, properties of layouts, scripts.

template <class T>
inline constexpr bool isRef = false;
template <class T>
inline constexpr bool isRef<Ref<T>> = true;

template <class T>
concept Convertible = std::is_same_v<T, Value> || std::is_arithmetic_v<T> || std::is_enum_v<T> ||
    std::is_same_v<T, std::string> || isRef<T>;

template <Convertible T>
T fromValue(const Value& value) {
  if constexpr (std::is_same_v<T, Value>) {
    return value;
  } else if constexpr (std::is_same_v<T, bool>) {
    return value.b();
  } else if constexpr (std::is_floating_point_v<T>) {
    return T(value.d());
  } else if constexpr (std::is_same_v<T, std::string>) {
    return value.s();
  } else if constexpr (std::is_enum_v<T>) {
    return T(value.i());
  } else if constexpr (std::is_integral_v<T>) {
    if constexpr (std::is_unsigned_v<T>)
      if (value.l() < 0) return T(value.i());  // a colour written as a negative number keeps its bits
    return T(std::clamp<int64_t>(value.l(), int64_t(std::numeric_limits<T>::min()),
                                 int64_t(std::min<uint64_t>(std::numeric_limits<T>::max(), INT64_MAX))));
  } else {
    return T(value.native<std::remove_pointer_t<decltype(T().get())>>());
  }
}

template <Convertible T>
Value toValue(const T& value) {
  if constexpr (std::is_enum_v<T>)
    return Value(int(value));
  else
    return Value(value);
}
