#include "engine/effect/EffectUtil.h"

#include <algorithm>

#include "engine/Engine3D.h"
#include "platform/OS.h"

namespace {
std::unordered_map<std::string, Ref<Particle>> particles;
std::unordered_map<std::string, Ref<ParticleProgram>> programs;
std::unordered_map<std::string, Ref<TextureSet>> textures;
}  // namespace

void EffectUtil::setObj(Value pack, std::string url) {
  particles.clear();
  programs.clear();
  textures.clear();
  packobj = std::move(pack);
  baseurl = std::move(url);
  lizi = packobj["part"].isObject() ? packobj["part"] : Value::object();
}

Ref<Effect> EffectUtil::getEffect(std::string_view name, bool remove) {
  const Value& names = packobj["eff"][name];
  return names.isList() ? make<Effect>(names, remove) : nullptr;
}

void EffectUtil::clear() {
  for (auto& [name, particle] : particles) {
    if (particle->drawable) particle->drawable->dispose();
    if (particle->diffuseTex) particle->diffuseTex->dispose();
  }
}

Ref<Particle> EffectUtil::particle(const std::string& name) {
  const Value& record = lizi[name];
  if (!record.isObject()) return nullptr;
  Ref<Particle>& particle = particles[name];
  if (!particle) particle = make<Particle>(name, record);
  return particle;
}

Ref<ParticleProgram> EffectUtil::program(const std::string& key) {
  const Value& entry = packobj["shader"][key];
  if (!entry.isList()) return nullptr;
  Ref<ParticleProgram>& program = programs[key];
  if (program) return program;
  static constexpr std::string_view names[] = {"pos",           "norm",     "uv",   "random",
                                               "velocityShape", "posadder", "color"};
  program = make<ParticleProgram>();
  program->shaders = make<ProgramSet>(entry[0].s(), entry[1].s());
  for (const Value& stream : entry[2])  // one that nobody knows keeps its place
    if (program->streams.size() < Gpu::inputs)
      program->streams.push_back(ParticleProgram::Stream(std::ranges::find(names, stream.text()) - names));
  program->time = !entry[3].isList() || entry[3][2].i() != -1;
  return program;
}

void EffectUtil::loadTexture(const std::string& file, Particle& particle) {
  if (const Value& packed = packobj["texture"]; packed.isObject()) {
    const Value& bytes = packed[file];
    if (bytes.bytes().empty()) return;
    Ref<TextureSet>& texture = textures[file];
    if (!texture) texture = make<TextureSet>(bytes.bytes(), make<BinTexReLoader>(bytes), file);
    particle.diffuseTex = texture;
    return;
  }
  std::string folder = OS::isIphone() ? "atfios/" : "atfandroid/";
  Engine3D::io.loadAtfTexture(
      baseurl + folder + file.substr(0, file.rfind('.')) + ".atf",
      on(&particle, [&particle](AssetLoader& loader) { particle.diffuseTex = loader.texture; }), true, 1);
}
