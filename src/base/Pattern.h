#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// A regular expression that came from outside: word filters, launch parameters. ECMAScript syntax. However it
// is written, a search ends soon: one that takes too long finds nothing.
class Pattern {
 public:
  enum Flag { none = 0, ignoreCase = 1, multiline = 2 };  // multiline: ^ and $ match at line breaks, too

  explicit Pattern(std::string_view pattern, int flags = none);
  // False when it is not well formed: it matches nothing.
  explicit operator bool() const { return code_ != nullptr; }
  const std::string& error() const { return error_; }
  bool tookTooLong() const { return tookTooLong_; }  // a search of it did, once

  bool matches(std::string_view text) const;  // anywhere in it
  // The first match at or after `from`, then its groups; empty when there is none. A group that took no part
  // has no data().
  std::vector<std::string_view> find(std::string_view text, size_t from = 0) const;

  // All matches replaced. What the function is given is that of find().
  using Replacer = std::function<std::string(const std::vector<std::string_view>& match)>;
  std::string replace(std::string_view text, const Replacer& with) const;
  std::string replace(std::string_view text, std::string_view with) const;  // as it is

 private:
  std::shared_ptr<void> code_;
  std::string error_;
  mutable bool tookTooLong_ = false;
};
