#include "support/Heard.h"
#include "support/support.h"

TEST(Sound, playsAtItsVolumeAndDoesWithoutADevice) {
  Heard heard;
  setenv("SDL_AUDIODRIVER", "none such", 1);
  EXPECT_FALSE(Sound::open());
  EXPECT_FALSE(Sound::playEffect("hit", Heard::wave()));
  EXPECT_EQ(Sound::playMusic(Heard::wave()), 0);
  Sound::close();

  setenv("SDL_AUDIODRIVER", "disk", 1);
  ASSERT_TRUE(Sound::open());
  Sound::setEffectVolume(0.5);
  EXPECT_FALSE(Sound::playEffect("broken", bytesOf("no sound")));
  EXPECT_TRUE(Sound::playEffect("hit", Heard::wave()));
  EXPECT_EQ(heard.sounds(1), std::vector{4000});
  EXPECT_TRUE(Sound::playEffect("hit"));
  EXPECT_EQ(heard.sounds(2), (std::vector{4000, 4000}));

  int many = 0;
  while (many < 100 && Sound::playEffect("hit")) ++many;
  EXPECT_EQ(many, 29);
  Sound::forgetEffects();
  EXPECT_TRUE(Sound::knows("hit"));  // it is still heard
}
