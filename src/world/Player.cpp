#include "world/Player.h"

#include "data/AnConst.h"
#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "world/MapConfig.h"
#include "world/MapData.h"
#include "world/MapSprite.h"
#include "world/MapUtil.h"
#include "world/ThingSprite.h"

namespace {
// How many cells a search may look at: for a tap, for one that cannot be walked on, for one step.
constexpr int tapLimit = 10'000, blockedLimit = 5000, stepLimit = 25;
}  // namespace

Player::Player() : User(UserData::getInstance().data) {}

void Player::LoadBody() {
  User::LoadBody();
  for (MulitBody::Part part : {MulitBody::BODY, MulitBody::WUQI, MulitBody::CHIB})
    if (GameClip3D* clip = body->getPart(part)) clip->prepare(AnConst::RUN);
}

void Player::playerGo(Point place) {
  if (!ThingSprite::current->onMouseDown(place)) moveTo(MapUtil::getPosition(place), tapLimit);
}

void Player::clickThing(Ref<Thing> thing) { moveTo(thing->pathPosition(), tapLimit); }

bool Player::moveTo(Point cell, int limit) {
  const UsData& own = usData();
  if (own.hook || own.stalling || isDied() || !GlobalVar::sceneReady) return false;
  if (cell == walkEnding()) return cancelAllPath(), false;
  MapData& map = MapData::getInstance();
  if (limit != stepLimit && !map.isWalk(cell)) limit = blockedLimit;
  std::vector<Point> path = map.findPath(cell, walkEnding(), limit);
  if (path.size() < 2) return false;
  path.erase(path.begin());
  pendingPath_ = path;
  SendEvent(EventControl::playerstartmove, path);
  animalMove.turnTo(path.front());
  return true;
}

void Player::moveBydir(int dir) {
  if (animalMove.stepping()) return;
  cancelAllPath();
  Point step = MapConfig::STEPS[dir], from = walkEnding();
  moveTo({from.x + step.x, from.y + step.y}, stepLimit);
}

void Player::cancelAllPath() {
  if (pendingPath_.empty()) return;
  pendingPath_.clear();
  animalMove.turnTo(walkEnding());
  SendEvent(EventControl::player_cancemove);
}

void Player::needsSteps() {
  if (pendingPath_.empty() || stopAction || !GlobalVar::sceneReady) return;
  // A way that leads over an exit leads through it.
  for (const Ref<SceneExit>& exit : ThingSprite::current->exits)
    if (exit->pathPosition() == pathPosition() && leave(*exit)) return;
  animalMove.paths.push_back(pendingPath_.front());
  pendingPath_.erase(pendingPath_.begin());
  control_->playerGO(animalMove.paths);
}

void Player::cellChanged() {
  UserData::getInstance().currPoint = pathPosition();
  User::cellChanged();
  SendEvent(EventControl::playersendmaxmap);
}

void Player::moveOver() {
  User::moveOver();
  if (!pendingPath_.empty()) return;  // it only has to wait
  SendEvent(EventControl::player_cancemove);
  for (const Ref<SceneExit>& exit : ThingSprite::current->exits)
    if (exit->outline.contains({x() - exit->x(), y() - exit->y()})) return void(leave(*exit));
}

bool Player::leave(const SceneExit& exit) {
  if (!MapUtil::canEnterScence(exit.scene())) return false;
  cancelAllPath();
  setAction(AnConst::STAND);
  control_->sceneChange(exit.scene());
  return true;
}

void Player::goPosauto(Point cell) {
  cancelAllPath();
  goPos(cell);
}

void Player::onEnterScene(Point cell) {
  cancelAllPath();
  animalMove.dispose();
  setAction(AnConst::STAND);
  setPathPosition(cell);
}
