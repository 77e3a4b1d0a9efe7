#pragma once
#include <string>

#include "base/Bytes.h"

// Music and effects, from the bytes of MP3, OGG or WAV files. A machine without a sound device plays on,
// silent.
namespace Sound {
bool open();  // false when there is nothing to hear it with
void close();

void playMusic(Bytes file, int loops = -1);  // in place of what plays; -1: without end
void stopMusic();
void playEffect(const std::string& key, ByteView file);  // decoded once for each key
void stopEffects();

void setMusicVolume(double part);  // 0 to 1
void setEffectVolume(double part);
}  // namespace Sound
