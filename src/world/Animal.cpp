#include "world/Animal.h"

#include "data/AnCategory.h"
#include "data/AnConst.h"
#include "data/AnKind.h"
#include "world/MapUtil.h"

Animal::Animal(Ref<AnData> given) : Thing(std::move(given)) {
  outline = {-30, -80, 60, 90};
  if (auto size = anData().sizePoint) {
    if (size->x) outline.x = -size->x / 2, outline.width = size->x;
    if (size->y) outline.y = -size->y, outline.height = size->y;
  }
  body->part(MulitBody::BODY);
  setDir(data->dir);
}

void Animal::setDir(int dir) {
  if (dir == 0) dir = 5;
  if (AnConst::Nodir(data->cid)) dir = 1;
  if (dir == dir_) return;
  dir_ = dir;
  body->setDir(dir);
}

void Animal::setAction(int action, bool again) {
  if (isDied() && action != AnConst::DIE) return;
  if (action == AnConst::STAND && AnKind::isKanggong(data->cid)) action = AnConst::waKuang;
  if (action == action_ && !again) return;
  action_ = action;
  body->setAction(action, action == AnConst::DIE || AnConst::isAttack(action));
}

void Animal::addWalkSteps(const std::vector<Point>& cells) {
  if (!cells.empty()) animalMove.append(cells);
}

void Animal::goPos(Point cell) {
  animalMove.settle(cell);
  setAction(AnConst::STAND);
}

void Animal::clearWalkSteps() {
  Point end = walkEnding();
  animalMove.dispose();
  if (end != pathPosition() || MapUtil::getRealPosition(end) != place()) setPathPosition(end);
}

Point Animal::walkEnding() const {
  return animalMove.paths.empty() ? pathPosition() : animalMove.paths.back();
}

void Animal::moveOver() { setAction(AnConst::STAND); }

void Animal::LoadBody() {
  const AnData& own = anData();
  GameClip3D& clip = body->part(MulitBody::BODY);
  if (!own.personCidArr) return clip.setSourcedata(AnCategory::NPC, own.cid);
  auto [clothes, weapon, wings] = *own.personCidArr;
  clip.setSourcedata(AnCategory::USER, std::to_string(clothes));
  if (weapon)
    body->part(MulitBody::WUQI).setSourcedata(AnCategory::USER, AnCategory::getUserEQ_b(weapon, own.gender));
  if (wings) body->part(MulitBody::CHIB).setSourcedata(AnCategory::USER, std::to_string(wings));
}

void Animal::onEnterView() {
  LoadBody();
  if (isDied()) setAction(AnConst::DIE);
}

bool Animal::hoverTest(Point at) const {
  return !isDied() && visible() && outline.contains({at.x - x(), at.y - y()});
}

void Animal::update(double milliseconds) {
  Thing::update(milliseconds);
  if (!stop) animalMove.frameScript(milliseconds);
}
