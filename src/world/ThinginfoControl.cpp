#include "world/ThinginfoControl.h"

#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "net/WorldMsg.h"
#include "world/FightPlay.h"
#include "world/ThingSprite.h"
#include "world/ThingUtil.h"

namespace {
bool isOwn(Int64 id) { return id == UserData::getInstance().userId; }
}  // namespace

ThinginfoControl::ThinginfoControl() {
  onReply(800001, on<&ThinginfoControl::userMoveHandler>(this));
  onReply(800002, on<&ThinginfoControl::petMoveHandler>(this));
  onReply(800003, on<&ThinginfoControl::monsterMoveHandler>(this));
  onReply(800004, on<&ThinginfoControl::thingInfoHandler>(this));
  onReply(800005, on<&ThinginfoControl::thingMoveHandler>(this));
  onReply(800006, on<&ThinginfoControl::thingExitHandler>(this));
  onReply(800009, on<&ThinginfoControl::onThingInit>(this));
  onReply(800307, on<&ThinginfoControl::thingAttackHandler>(this));
  onReply(800309, on<&ThinginfoControl::onThingFightAttr>(this));
  forward(EventControl::s_thing_init, 100010);  // whoever it is then comes like all others
}

void ThinginfoControl::userMoveHandler(SimpleMsg& m) {
  if (UserMoveMsg user(m); user.data && !isOwn(user.data->id)) ThingSprite::current->addUser(user.data);
}

void ThinginfoControl::petMoveHandler(SimpleMsg& m) {
  if (PetMoveMsg pet(m); pet.data && !ThingUtil::getThingById(pet.data->id))
    ThingSprite::current->addAnimal(pet.data);
}

void ThinginfoControl::monsterMoveHandler(SimpleMsg& m) {
  if (MonsterMoveMsg monster(m); monster.anData) ThingSprite::current->addAnimal(monster.anData);
}

void ThinginfoControl::thingInfoHandler(SimpleMsg& m) {
  auto user = dynamic_cast<User*>(ThingUtil::getThingById(m.readInt64()));
  if (int type = m.readInt(); user) user->infoUpdate(type, m);
}

void ThinginfoControl::thingMoveHandler(SimpleMsg& m) {
  ThingMoveMsg move(m);
  if (move.id.isZero() || isOwn(move.id) || move.pathArr.empty()) return;
  if (ThingUtil::getThingById(move.id))
    ThingSprite::current->thingMove(move.id, move.pathArr, move.spd);
  else if (ThingSprite::isInview(move.pathArr.back(), GlobalVar::disposeRange))
    SendEvent(EventControl::s_thing_init, move.id);
}

void ThinginfoControl::thingExitHandler(SimpleMsg& m) { ThingSprite::current->delAnimal(m.readInt64()); }

void ThinginfoControl::onThingInit(SimpleMsg& m) {
  if (Int64 id = m.readInt64(); !ThingUtil::getThingById(id)) SendEvent(EventControl::s_thing_init, id);
}

void ThinginfoControl::thingAttackHandler(SimpleMsg& m) {
  auto point = [&m] {
    double x = m.readShort();
    return Point{x, double(m.readShort())};
  };
  ThingAttackVO attack{.attackId = m.readInt64(), .skillId = m.readInt(), .skillLvl = m.readInt()};
  attack.targetPoint = point();
  attack.piexPoint = point();
  attack.dir = m.readInt();
  attack.gongsha = m.readInt();
  for (int left = m.readCount(8); left > 0; --left) attack.targets.push_back(m.readInt64());
  // The own ones began with the finger; the server tells of them as well.
  if (isOwn(attack.attackId) && ThingSprite::current->player->isAttack()) return;
  if (m.whole()) FightPlay::playAttack(std::move(attack));
}

void ThinginfoControl::onThingFightAttr(SimpleMsg& m) {
  auto animal = dynamic_cast<Animal*>(ThingUtil::getThingById(m.readInt64()));
  int type = m.readInt();
  if (!animal) return;
  if (constexpr int owner = 12; type == owner) {  // of a monster's death
    animal->anData().killer = m.readInt64();
    animal->anData().customDesc = m.readStr();
    return;
  }
  std::vector<int> values;
  while (m.hasNext() && m.whole()) values.push_back(m.readInt());
  animal->fightUpdate(type, values);
}
