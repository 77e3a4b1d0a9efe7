#pragma once
#include <string>
#include <unordered_map>

#include "engine/effect/Effect.h"
#include "engine/effect/Particle.h"

// The effects of the game by their names: hits, buffs, fires, signs over heads. They come with the effect
// pack; docs/formats.md describes it.
//
//   EffectUtil::addEffect(*engine->eff3d, "sj", x, y);  // leaves by itself when it is over
namespace EffectUtil {

// Installs the pack. What it lacks is loaded from the folder `url`, which ends with a slash. `ver` is added
// to the addresses of textures and models, for networks that keep old files.
void setObj(Value pack, std::string url, std::string ver = {});

// Null when the pack has none of that name. Some effects never end, unless `remove` is set: take them off
// with removeFromLayer().
Ref<Effect> getEffect(std::string_view name, const Effect::How& how);
inline Ref<Effect> getEffect(std::string_view name, bool remove = false) {
  return getEffect(name, {.remove = remove});
}
Ref<Effect> addEffect(Layer& layer, std::string_view name, double x, double y, double z = 0,
                      bool remove = false);

// Frees what the device holds for all effects; it comes back when they are drawn.
void clear();

inline Value packobj;        // the pack
inline std::string baseurl;  // the folder
// What lies in it beside the pack: compressed textures and packed models, else pictures and JSON as they were
// made.
inline bool isPng2Atf = false, isMesh2dat = false;
inline Value lizi;  // the records of the particle systems, by name

// For the effects.
// Null without a record. Each is made once, unless it is to be `fromPool` no longer.
Ref<Particle> particle(const std::string& name, bool fromPool = true, const std::string& version = {});
Ref<ParticleProgram> program(const std::string& key);  // null when the pack lacks it
void loadTexture(const std::string& file, Particle& particle);
std::string addressOf(const std::string& file, const std::string& version = {});  // in the folder

}  // namespace EffectUtil
