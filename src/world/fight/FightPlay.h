#pragma once
#include "data/record/ThingAttackVO.h"
#include "world/actor/Animal.h"

namespace EventControl {
inline constexpr Event<int> jointStrike{"jointStrike"};  // by the own character and his hero: that skill
}  // namespace EventControl

// Shows fights: who strikes, what flies, what it does where it hits.
namespace FightPlay {

void playAttack(ThingAttackVO attack);  // nothing when the attacker is not in view

// For actors: the attack begins; it strikes, or what was thrown arrives.
void PlaySelfEffect(Animal& attacker, int skill);
void PlayEffect(Animal& attacker, const ThingAttackVO& attack);

int shownAs(const ThingAttackVO& attack);  // the skill whose looks it has: an armed blow, an extra strike
}  // namespace FightPlay
