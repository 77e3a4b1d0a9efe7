#pragma once
#include "realm/Somebody.h"

class Crowd;

// The people of the realm, whom nobody plays: people.json names them, and says where they live.
class Strollers {
 public:
  explicit Strollers(Crowd& crowd) : crowd_(crowd) {}

  void come();
  void stroll(Somebody& one);
  void lead(int64_t who, int64_t master);    // he goes along and fights; 0: he goes home
  void stay(int64_t who, int milliseconds);  // he has something to do where he is

 private:
  Value add(const Value& like, int scene, Rect home);
  void bring(Somebody::Kind kind, int model, std::string_view name);  // it follows him
  void addMore(const Value& names);

  Crowd& crowd_;
};
