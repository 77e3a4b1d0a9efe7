#pragma once
#include <map>
#include <string>

// Tokens and passwords. They belong into the device's protected store; where there is none they are kept only
// while the program runs, and never in a file.
namespace Secrets {
inline std::map<std::string, std::string> kept;

inline std::string get(const std::string& key) {
  auto found = kept.find(key);
  return found == kept.end() ? std::string() : found->second;
}
inline void set(const std::string& key, std::string value) { kept[key] = std::move(value); }
}  // namespace Secrets
