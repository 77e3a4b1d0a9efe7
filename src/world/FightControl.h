#pragma once
#include "world/Animal.h"

class Player;
class PlayerControl;

// Whom the own character fights. It goes after him and strikes again and again, until he is dead or the
// player wants something else.
class FightControl : public Counted {
 public:
  FightControl(Player& player, PlayerControl& server) : player_(player), server_(server) {}

  void attack(const Ref<Thing>& foe);
  void attover();       // the character has recovered from its last strike
  void cancelAttack();  // after the strike that it is at
  static bool canAttack(const Thing& target);

 private:
  void sendAttack();

  Player& player_;
  PlayerControl& server_;
  Weak<Thing> target_;
  int64_t lastAtttimer_ = -10'000;  // when the last strike began
};
