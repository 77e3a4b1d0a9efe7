#include "world/FightControl.h"

#include <algorithm>

#include "base/Clock.h"
#include "data/AnKind.h"
#include "data/Tables.h"
#include "ui/App.h"
#include "world/FightPlay.h"
#include "world/MapUtil.h"
#include "world/Player.h"

namespace {

int baseSkill(int faction) {
  constexpr int skills[] = {411000001, 411000001, 421000002, 431000001};
  return skills[faction > 0 && faction < 4 ? faction : 0];
}

int reach(int faction) {
  return std::max(Definitions::getSkill(baseSkill(faction)).limit["distance"].i(), 1);
}

// Milliseconds from one strike to the next.
int interval(int faction) {
  constexpr int usual[] = {1000, 800, 1050, 1050};
  int told = Definitions::getSundryOBJ(9)[faction].i();
  return told ? told : usual[faction > 0 && faction < 4 ? faction : 0];
}

}  // namespace

bool FightControl::canAttack(const Thing& target) {
  const ThingData& data = *target.data;
  return data.kind == AnKind::MONSTER && static_cast<const AnData&>(data).hp > 0 &&
         !AnKind::isBoss3(data.cid);
}

void FightControl::attack(const Ref<Thing>& foe) {
  target_ = foe.get();
  player_.moveToObject(foe, reach(player_.anData().faction), on<&FightControl::sendAttack>(this));
}

void FightControl::sendAttack() {
  if (!target_ || !canAttack(*target_) || player_.isAttack() || player_.isDied()) return;
  int faction = player_.anData().faction;
  if (!MapUtil::canReach(player_.pathPosition(), target_->pathPosition(), reach(faction)))
    return attack(target_.get());
  int64_t rest = lastAtttimer_ + interval(faction) - Clock::now();
  if (rest > 0) return void(App::timer.doOnce(int(rest), on<&FightControl::sendAttack>(this)));
  lastAtttimer_ = Clock::now();
  Point cell = target_->pathPosition();
  ThingAttackVO attack{.attackId = player_.data->id,
                       .skillId = baseSkill(faction),
                       .targets = {target_->data->id},
                       .targetPoint = cell,
                       .piexPoint = player_.place()};
  attack.dir = cell == player_.pathPosition() ? player_.dir()
                                              : MapUtil::getDirByPixel(player_.place(), target_->place());
  server_.playerAttack(attack);
  FightPlay::playAttack(attack);
}

void FightControl::attover() {
  if (target_ && canAttack(*target_)) attack(target_.get());
}

void FightControl::cancelAttack() {
  target_ = nullptr;
  App::timer.clearTimer(on<&FightControl::sendAttack>(this));
}
