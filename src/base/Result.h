#pragma once
#include <optional>
#include <string>
#include <utility>

// Why something could not be done, for the log or for the player.
struct Error {
  std::string text;
};

// What a reader of outside data gives: a value, or an error.
//   Result<Picture> picture = decodePicture(bytes);
//   if (!picture) return Log::warn(path, picture.error());
template <class T>
class Result {
 public:
  Result(T value) : value_(std::move(value)) {}
  Result(Error error) : error_(std::move(error.text)) {}

  explicit operator bool() const { return value_.has_value(); }
  T& operator*() { return *value_; }
  const T& operator*() const { return *value_; }
  T* operator->() { return &*value_; }
  const T* operator->() const { return &*value_; }
  const std::string& error() const { return error_; }  // empty on success

 private:
  std::optional<T> value_;
  std::string error_;
};
