#include "world/Thing.h"

#include <algorithm>
#include <cmath>

#include "data/AnKind.h"
#include "data/MapConst.h"
#include "data/Utils.h"
#include "game/UserData.h"
#include "world/MapData.h"
#include "world/MapUtil.h"
#include "world/ThingSprite.h"

namespace {
constexpr double bodyWidth = 60, bodyHeight = 100;
constexpr double faint = 0.1, halfHidden = 0.6;
constexpr double fadeTime = 500, shadeTime = 150;  // milliseconds: to come or to go, into a shadow
}  // namespace

Thing::Thing(Ref<ThingData> data) : data(std::move(data)) {}

std::string Thing::id() const { return Utils::getThingId(AnKind::getType(data->kind), data->id); }

void Thing::setPlace(Point place) {
  MapPoint::setPlace(place);
  body->setPosition(place.x, -2 * place.y);
  sprite->upDatePos();
}

void Thing::setPathPosition(Point cell) {
  setPlace(MapUtil::getRealPosition(cell));
  enterCell(cell);
}

void Thing::enterCell(Point cell) {
  bool seen = inView_;
  cell_ = cell;
  cellChanged();
  if (seen && inView_) fadeTo(getStandAlpha(), shadeTime);
}

bool Thing::isInView() const {
  // Where it will be on the screen, once the camera has followed the own character.
  Point own = MapUtil::getRealPosition(UserData::getInstance().currPoint),
        here = MapUtil::getRealPosition(cell_);
  Point offset =
      MapUtil::GetMapOffPoint(MapConst::width, MapConst::height, own, MapConst::V_WIDTH, MapConst::V_HEIGHT);
  // Who stands a little outside still reaches in, and nobody shall come or go before the player's eyes.
  const Rect screen{-bodyWidth, -bodyWidth, MapConst::V_WIDTH + 2 * bodyWidth,
                    MapConst::V_HEIGHT + bodyWidth + bodyHeight};
  return MapUtil::isNotRemoveSc() || screen.contains({here.x + offset.x, here.y + offset.y});
}

void Thing::updateInViewState() {
  if (isInView() == inView_) return;
  if (inView_) return removed();
  inView_ = true;
  if (!onMap()) setAlpha(faint);
  ThingSprite::current->addChildThing(this);
  fadeTo(getStandAlpha(), fadeTime);
  onEnterView();
  sprite->added();
}

void Thing::removed() {
  if (!std::exchange(inView_, false)) return;
  ThingSprite::current->removeChildThing(this);
  fadeTo(0, fadeTime);
}

double Thing::getStandAlpha() const { return MapData::getInstance().isAlpha(cell_) ? halfHidden : 1; }

void Thing::setAlpha(double alpha) {
  alpha_ = alpha;
  body->setAlpha(alpha);
  sprite->setAlpha(alpha);
}

void Thing::setVisible(bool visible) {
  body->setVisible(visible);
  sprite->setVisible(visible);
}

void Thing::fadeTo(double alpha, double milliseconds) {
  fadeGoal_ = alpha;
  fadeSpeed_ = std::abs(alpha - alpha_) / milliseconds;
}

void Thing::update(double milliseconds) {
  double step = fadeSpeed_ * milliseconds;
  if (alpha_ != fadeGoal_)
    setAlpha(alpha_ + std::clamp(fadeGoal_ - alpha_, -step, step));
  else if (!inView_ && onMap())
    leaveMap();
}

void Thing::leaveMap() {
  body->removeFromLayer();
  sprite->removeTolayer();
}
