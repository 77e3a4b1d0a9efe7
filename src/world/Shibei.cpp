#include "world/Shibei.h"

#include <algorithm>

#include "base/Clock.h"
#include "data/AnCategory.h"
#include "data/Tables.h"
#include "game/Feature.h"
#include "world/MapSprite.h"
#include "world/ThingUtil.h"

namespace {

Shibei* tabletOf(const std::string& beast) {
  for (const Ref<Thing>& tablet : ThingUtil::getThingsByKind(AnKind::SHIBEI))
    if (std::to_string(static_cast<NpcShibeiData&>(*tablet->data).mosId) == beast)
      return static_cast<Shibei*>(tablet.get());
  return nullptr;
}

void setWait(const std::string& beast, int seconds) {
  if (Shibei* tablet = tabletOf(beast)) tablet->setWait(seconds), SendEvent(EventControl::player_jymonster);
}

const Feature feature = Feature().data<Elites>();

}  // namespace

Elites::Elites() {
  pushMeagss(EventControl::minmapChangeid, on<&Elites::look>(this));
  pushMeagss(EventControl::sgetmosterfash, on<&Elites::look>(this));
  pushMeagss(EventControl::thingDied, on(this, [this](const Ref<ThingData>& who) {
               if (tabletOf(who->cid)) look();
             }));
  pushMeagss(EventControl::thingCame, on([](const Ref<ThingData>& who) { setWait(who->cid, 0); }));
  onReply(500131, on([](SimpleMsg& m) {
            int scene = m.readInt();  // 0: the own one
            for (int left = m.readCount(8); left > 0; --left) {
              std::string beast = std::to_string(m.readInt());
              if (int wait = m.readInt(); !scene) setWait(beast, wait);
            }
          }));
}

void Elites::look() {
  if (!ThingUtil::getThingsByKind(AnKind::SHIBEI).empty()) send(100131);
}

bool Elites::isAway(int beast) {
  const Shibei* tablet = tabletOf(std::to_string(beast));
  return tablet && tablet->visible();
}

Shibei::Shibei(Ref<NpcShibeiData> given) : Thing(std::move(given)) { setVisible(false); }

void Shibei::onEnterView() {
  body->part(MulitBody::BODY).setSourcedata(AnCategory::NPC, data->cid);
  SendEvent(EventControl::sgetmosterfash);  // he may have died while nobody was near
}

void Shibei::setWait(int seconds) {
  back_ = Clock::now() + seconds * 1000;
  setVisible(seconds > 0);
}

void Shibei::update(double milliseconds) {
  Thing::update(milliseconds);
  int left = int(std::max<int64_t>(back_ - Clock::now(), 0) / 1000);
  if (std::exchange(record().msState, left) != left) sprite->upDateName();
}
