#include "base/Clock.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "support/Shipped.h"
#include "world/MapSprite.h"
#include "world/fight/StateMap.h"

// The frame of play with some states and all its buttons.

namespace {

struct Frame : Shipped {
  Frame() {
    PlayerData& own = *UserData::getInstance().data;
    own.faction = own.gender = 1;
    own.setNickname("s1.云浅雪");
    own.sceneId = 10100;
    own.hp = own.maxhp = own.mp = own.maxmp = own.zhandou = 123'456;
    parts = Feature::showFrame();
    SendEvent(EventControl::minmapChangeid, 10100);
    for (int state : {9, 10, 14})
      SendEvent(EventControl::AddState,
                StateVO{.id = state, .leftTime = 3600, .setTime = double(Clock::now())});
  }
  ~Frame() {
    parts.clear();
    GlobalVar::dispose();
    EventControl::bus.dispose();
    UserData::getInstance().dispose();
  }
  std::vector<Ref<UI3D>> parts;
};

const Mark calls("the frame of play: draw calls", "", 40, [] { return Frame().draws(); });
const Mark idle("a frame in which nothing changes there", "ms", 0.05, [] {
  double empty, full;
  {
    Shipped nothing;
    nothing.draws();
    empty = medianOf(2000, [&] { nothing.frame(); });
  }
  Frame frame;
  frame.draws();
  full = medianOf(2000, [&] { frame.frame(); });
  return full - empty;
});

}  // namespace
