#include "platform/Sound.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "platform/NRTUtils.h"
#include "support/support.h"

namespace {

// A fifth of a second at a steady level of 8000, in one channel of 16 bits.
Bytes wave() {
  Bytes file;
  auto number = [&](uint32_t value, int size) {
    for (int i = 0; i < size; ++i) file.push_back(uint8_t(value >> 8 * i));
  };
  auto word = [&](std::string_view text) { file.insert(file.end(), text.begin(), text.end()); };
  constexpr int samples = 8820;
  word("RIFF"), number(36 + samples * 2, 4), word("WAVEfmt "), number(16, 4), number(1, 2), number(1, 2);
  number(44100, 4), number(88200, 4), number(2, 2), number(16, 2), word("data"), number(samples * 2, 4);
  for (int i = 0; i < samples; ++i) number(8000, 2);
  return file;
}

int loudest(const std::string& file) {
  int most = 0;
  Bytes heard = NRTUtils::readByte(file).value_or(Bytes());
  for (size_t i = 0; i + 1 < heard.size(); i += 2)
    most = std::max<int>(most, int16_t(heard[i] | heard[i + 1] << 8));
  return most;
}

}  // namespace

TEST(Sound, playsAtItsVolumeAndDoesWithoutADevice) {
  std::string file = std::filesystem::temp_directory_path() / ("sound" + std::to_string(getpid()));
  std::string before = getenv("SDL_AUDIODRIVER") ? getenv("SDL_AUDIODRIVER") : "dummy";

  setenv("SDL_AUDIODRIVER", "none such", 1);
  EXPECT_FALSE(Sound::open());
  Sound::playEffect("hit", wave());
  Sound::playMusic(wave());
  Sound::close();

  setenv("SDL_AUDIODRIVER", "disk", 1);  // writes what would be heard
  setenv("SDL_DISKAUDIOFILE", file.c_str(), 1);
  ASSERT_TRUE(Sound::open());
  Sound::setEffectVolume(0.5);
  Sound::playEffect("broken", bytesOf("no sound"));
  Sound::playEffect("hit", wave());
  for (int i = 0; i < 200 && !loudest(file); ++i) usleep(10000);
  Sound::close();
  EXPECT_NEAR(loudest(file), 4000, 50);

  std::filesystem::remove(file);
  setenv("SDL_AUDIODRIVER", before.c_str(), 1);
}
