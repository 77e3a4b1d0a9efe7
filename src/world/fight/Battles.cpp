#include "world/fight/Battles.h"

#include "data/ErrorUtil.h"
#include "game/Feature.h"
#include "game/MessageAlert.h"
#include "game/UserData.h"
#include "world/fight/FightRules.h"

static const Feature feature = Feature().data<Battles>();

Battles::Battles() {
  onMessage(801105, on<&Battles::goesOn>(this));
  onReply(801104, on<&Battles::over>(this));
  onRefusal(502205);
}

void Battles::goesOn(SimpleMsg& m) {
  constexpr int camps = 34000, fights = 0;
  m.readInt();  // whom the own character has beaten
  m.readInt();  // its score
  int state = m.readInt(), scene = UserData::getInstance().data->sceneId;
  if (!m.whole()) return;
  FightRules::setBattle(scene, state == fights);
  if (scene == camps && state != fights) FightRules::middleTaken = false;
}

// Whoever does not say so leaves by himself.
void Battles::over(SimpleMsg& m) {
  constexpr int mayLeave = 4, seconds = 5, text = 15004, label = 15005;
  if (m.readInt() != mayLeave) return;
  auto leave = on(this, [this] { send(102205); });
  MessageAlert& box = MessageAlert::Instance();
  box.alertText(ErrorUtil::get(text), {.ok = leave, .lable1 = ErrorUtil::get(label), .isTruse = false});
  box.daojishiText(seconds, leave);
}
