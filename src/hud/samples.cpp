// What the gallery shows of the frame of play.
#include "game/Feature.h"
#include "game/SystemMagess.h"
#include "game/UserData.h"
#include "ui/App.h"
#include "ui/Gallery.h"

static const Gallery::Window frame("frame-of-play", [] {
  PlayerData& own = *UserData::getInstance().data;
  own.setNickname("s1.云浅雪");
  own.faction = own.gender = 2;
  own.lvl = 42;
  own.zhandou = 128'000;
  own.hp = 18'420, own.maxhp = 21'600;
  own.mp = 6240, own.maxmp = 7500;
  own.exp = {158'000};
  own.maxexp = 250'000;
  static std::vector<Ref<UI3D>> parts;
  parts = Feature::showFrame();
  for (const Ref<UI3D>& part : parts)
    if (part->rootui) App::addChild(part->rootui);  // above the gallery's backdrop
  SystemMagess::push("经验 +2400");
});

static const Gallery::Window country("worldmap-country", [] {
  UserData::getInstance().data->sceneId = 10200;
  UIopenManager::Open({.type = "worldmap", .index = 1, .action = MenuParams::OPEN});
});
