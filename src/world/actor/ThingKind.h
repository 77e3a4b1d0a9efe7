#pragma once
#include "data/record/ThingData.h"

// What sets the kinds of actors apart, in one table: what only depends on the kind is asked here.
//   if (ThingKind::of(*thing->data).player) ...
struct ThingKind {
  enum Foe { nobody, creature, pet, person };

  bool player = false;    // a character, the own one too
  bool own = false;       // that one
  bool beast = false;     // it has a voice, fades when it is dead, and may be hidden for a better view
  bool named = false;     // its name always shows; else while it is selected
  bool bar = false;       // its health shows while it is hurt
  bool friendly = false;  // nobody fights it: the first tap already leads there
  bool first = false;     // a tap is its before it is another's
  bool stays = false;     // nobody would tell of it again, so it is never forgotten
  bool kept = false;      // stays selected when it leaves the view
  bool drop = false;      // lies there to be picked up
  bool grows = false;     // is gathered
  bool adult = false;     // only who is grown up fights it
  int down = 0;           // lies on the ground, below all that stand: 1 the ground itself, 2 what lies on it
  int reach = 2;          // how near one comes to deal with it, in cells
  Foe foe = nobody;       // by which rules it is fought
  const bool* shown = nullptr;  // the display switch that hides it
  uint32_t name = 0xFFFFFF;     // the colour of its name

  static const ThingKind& of(int kind);
  static const ThingKind& of(const ThingData& thing) { return of(thing.kind); }
};
