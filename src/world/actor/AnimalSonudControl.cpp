#include "world/actor/AnimalSonudControl.h"

#include "base/Text.h"
#include "data/table/Definitions.h"
#include "game/UrlManager.h"
#include "platform/Sound.h"
#include "ui/stage/App.h"

void AnimalSonudControl::play(const TableKey& robot, Kind kind) {
  std::string all = Definitions::getRobot(robot).row["sound_jid"].s();
  auto sounds = split(all, ",");
  if (sounds.size() != DIED + 1 || sounds[kind].empty()) return;
  if (!Sound::isHeard(UrlManager::getAudioMusic(sounds[kind]))) App::sound(sounds[kind]);
}
