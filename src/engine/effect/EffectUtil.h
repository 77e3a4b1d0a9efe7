#pragma once
#include <string>
#include <unordered_map>

#include "engine/effect/Effect.h"
#include "engine/effect/Particle.h"

// The effects of the game by their names: hits, buffs, fires, signs over heads. They come with the effect
// pack; docs/formats.md describes it.
//
//   if (auto light = EffectUtil::getEffect("sj")) {
//     light->setPosition(x, y);
//     engine->eff3d->add(light);      // leaves by itself when it is over
//   }
namespace EffectUtil {

// Installs the pack. What it lacks is loaded from the folder `url`, which ends with a slash.
void setObj(Value pack, std::string url);

// Null when the pack has none of that name. Some effects never end, unless `remove` is set: take them off
// with removeFromLayer().
Ref<Effect> getEffect(std::string_view name, bool remove = false);

// Frees what the device holds for all effects; it comes back when they are drawn.
void clear();

inline Value packobj;        // the pack
inline std::string baseurl;  // the folder
inline Value lizi;           // the records of the particle systems, by name

// For the effects.
Ref<Particle> particle(const std::string& name);       // null without a record; each is made once
Ref<ParticleProgram> program(const std::string& key);  // null when the pack lacks it
void loadTexture(const std::string& file, Particle& particle);

}  // namespace EffectUtil
