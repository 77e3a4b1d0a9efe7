#pragma once
#include <string>

#include "base/Convert.h"
#include "base/Text.h"

// What is shown of "server.name": the name, or what stands before the dot when nothing follows it.
inline std::string shownName(std::string_view full) {
  auto parts = split(full, ".");
  return std::string(parts.size() > 1 && !parts[1].empty() ? parts[1] : parts[0]);
}

// A name as the server sends it, with the name of its server in front.
class ServerName {
 public:
  void set(std::string full) {
    shown_ = shownName(full);
    full_ = std::move(full);
  }
  const std::string& shown() const { return shown_; }
  const std::string& full() const { return full_; }

 private:
  std::string full_, shown_;
};

// Scripts read the name as players do.
template <>
inline constexpr bool isConvertible<ServerName> = true;
template <>
struct Conversion<ServerName> {
  static ServerName from(const Value& name) {
    ServerName made;
    made.set(name.s());
    return made;
  }
  static Value to(const ServerName& name) { return name.shown(); }
};
