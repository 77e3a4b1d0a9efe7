#include "world/ThingKind.h"

#include <map>

#include "data/AnKind.h"

const ThingKind& ThingKind::of(const ThingData& thing) {
  static const ThingKind other;
  static const std::map<int, ThingKind> kinds = {
      {AnKind::PLAYER, {.player = true, .named = true, .bar = true, .stays = true}},
      {AnKind::USER, {.player = true, .named = true, .bar = true, .kept = true}},
      {AnKind::C_USER, {.player = true, .named = true, .bar = true}},
      {AnKind::MONSTER, {.beast = true, .bar = true}},
      {AnKind::PET, {.bar = true}},
      {AnKind::DART, {.named = true, .bar = true}},
      {AnKind::NPC, {.named = true, .pale = true, .friendly = true, .first = true, .stays = true}},
      {AnKind::SHIBEI, {.named = true, .stays = true}},
      {AnKind::C_MONSTER, {.named = true, .friendly = true, .stays = true}},
      {AnKind::C_PET, {.friendly = true, .stays = true}},
      {AnKind::PRODUCE, {.named = true, .friendly = true}},
      {AnKind::TOOL, {.named = true, .friendly = true, .down = 2}},
      {AnKind::EXIT, {.named = true, .pale = true, .stays = true}},
      {AnKind::EFFECT, {.stays = true}},
      {AnKind::ANQUAN, {.stays = true, .down = 1}},
  };
  auto found = kinds.find(thing.kind);
  return found == kinds.end() ? other : found->second;
}
