#pragma once
#include <functional>

// What a character does that fights by itself, and with what. All that counts is one case; the first rule
// that has a say decides.
namespace HookRules {

enum Deed {
  rest,  // something is under way, or nothing can be done
  pickUp,
  strengthen,  // itself
  fight,
  gather,
  search
};
struct Case {
  bool dead = false;
  bool held = false;      // by a scene that plays; or it gathers
  bool striking = false;  // a blow is under way
  bool wantsAll = false;  // the player asked for whatever lies there
  bool drop = false;      // something lies near that it may have
  bool aid = false;       // there is something that strengthens it
  bool hunts = false;     // it is after a foe
  bool foe = false;       // there is one
  bool node = false;      // in a mine: something to gather, which is all that one does there
  bool walks = false;
};
Deed next(const Case& now);

// What counts for the choice of a skill. Skills are known by their plain forms.
struct Arms {
  int faction = 1;
  std::function<bool(int skill)> usable;
  int treasure = 0;       // the skill of one that may be used now
  bool groups = true;     // the player allows what hits many
  int around = 0;         // beasts next to it
  int aroundFoe = 0;      // next to the foe, and the foe
  bool poisoned = false;  // the foe is
  bool fireDue = true;    // it set nothing on fire for a while
};
int skillFor(const Arms& now);  // 0: the base attack

// How it looks after itself: two settings, which mean something else for each class.
struct Care {
  int faction = 1;
  std::function<bool(int skill)> usable;
  bool first = true, second = true;
  bool guarded = false, shielded = false, armed = false;  // by what it did before
  bool accompanied = false;                               // what it summoned is alive
};
int aidFor(const Care& now);  // 0: it needs nothing

}  // namespace HookRules
