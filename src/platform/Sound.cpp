#include "platform/Sound.h"

#include <SDL.h>
#include <SDL_mixer.h>

#include <algorithm>
#include <unordered_map>

namespace {
bool isOpen = false;
bool tried = false;  // a machine without a device is not asked again for every effect
double effectVolume = 1;
Mix_Music* music = nullptr;
Bytes musicFile;  // the decoder reads from it while it plays
std::unordered_map<std::string, Mix_Chunk*> effects;

int level(double part) { return int(std::clamp(part, 0.0, 1.0) * MIX_MAX_VOLUME); }
}  // namespace

bool Sound::open() {
  if (tried) return isOpen;
  tried = true;
  isOpen = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0 && Mix_OpenAudio(44100, MIX_DEFAULT_FORMAT, 2, 1024) == 0;
  if (isOpen) Mix_AllocateChannels(24);
  return isOpen;
}

void Sound::close() {
  tried = false;
  if (!isOpen) return;
  stopMusic();
  Mix_HaltChannel(-1);
  for (auto& [key, chunk] : effects) Mix_FreeChunk(chunk);
  effects.clear();
  Mix_CloseAudio();
  isOpen = false;
}

void Sound::playMusic(Bytes file, int loops) {
  stopMusic();
  if (!open()) return;
  musicFile = std::move(file);
  music = Mix_LoadMUS_RW(SDL_RWFromConstMem(musicFile.data(), int(musicFile.size())), 1);
  if (music) Mix_FadeInMusic(music, loops, 500);
}

void Sound::stopMusic() {
  if (music) Mix_FreeMusic(music);
  music = nullptr;
}

void Sound::playEffect(const std::string& key, ByteView file) {
  if (!open()) return;
  Mix_Chunk*& chunk = effects[key];
  if (!chunk) chunk = Mix_LoadWAV_RW(SDL_RWFromConstMem(file.data(), int(file.size())), 1);
  if (!chunk) return;
  Mix_VolumeChunk(chunk, level(effectVolume));
  Mix_PlayChannel(-1, chunk, 0);
}

void Sound::stopEffects() {
  if (isOpen) Mix_HaltChannel(-1);
}

void Sound::setMusicVolume(double part) {
  if (open()) Mix_VolumeMusic(level(part));
}
void Sound::setEffectVolume(double part) { effectVolume = part; }
