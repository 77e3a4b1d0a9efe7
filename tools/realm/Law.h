#pragma once
#include "realm/Somebody.h"

class Crowd;

// Who may strike whom, and who is known for what he did.
class Law {
 public:
  explicit Law(Crowd& crowd) : crowd_(crowd) {}

  Somebody& leader(Somebody& one);  // for whom he fights: his master, if he has one
  static bool isPerson(const Somebody& one);
  bool mayStrike(Somebody& by, Somebody& one);
  bool isOver(const Somebody& master, const Somebody& foe);  // whoever fights for him leaves that one alone

  void struck(Somebody& by, Somebody& one);
  void killed(Somebody& by, Somebody& one);
  void atone(Somebody& player);  // as time goes by

 private:
  static bool isMarked(const Somebody& one);
  bool isWrong(const Somebody& by, const Somebody& one) const;
  void setCrime(Somebody& one, int points);

  Crowd& crowd_;
};
