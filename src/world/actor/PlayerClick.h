#pragma once
#include "base/EventControl.h"
#include "ui/Dialog.h"
#include "world/actor/Thing.h"

class FightControl;
class Player;

namespace EventControl {
inline constexpr Event<int> reachNpc{"reachNpc"};  // the own character stands before that one, to talk
// It stands before somebody else or something: its kind, see AnKind, and its id. Nodes are to be gathered,
// what lies there to be picked up, figures to be chosen.
inline constexpr Event<int, Int64> reachThing{"reachThing"};
// A panel of the window in which people talk wants this one of those who wait behind the door to be shown.
inline constexpr Event<int> changeShowBossAndAward{"changeShowBossAndAward"};
inline constexpr Event<bool> gathering{"gathering"};  // another pass begins, or it is over
}  // namespace EventControl

// What the own character does with those whom the player taps: it goes there, then talks, gathers, picks up
// or fights.
class PlayerClick : public Counted {
 public:
  PlayerClick(Player& player, FightControl& fight) : player_(player), fight_(fight) {}

  void clickThing(const Ref<Thing>& thing);  // the first tap on those whom one may fight only chooses them
  // `open`: the windows that did not keep the player from wanting it.
  using Windows = std::vector<Ref<Dialog>>;
  void actOn(const Ref<Thing>& thing, const Windows& open = {});

 private:
  void talk(Int64 npc, const Windows& open);

  Player& player_;
  FightControl& fight_;
};
