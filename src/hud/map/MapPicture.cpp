#include "hud/map/MapPicture.h"

#include "data/table/Definitions.h"
#include "game/UrlManager.h"

MapPicture::MapPicture(double width, double height, double ink) : size_{width, height} {
  constexpr uint32_t paper = 0xf0dcb8;
  auto ground = make<UIImage>("white");
  ground->setColor(paper);
  ground->setSize(width, height);
  addChild(ground);
  addChild(picture_);
  picture_->setSize(width, height);
  picture_->setAlpha(ink);
  uirect = Rect{0, 0, width, height};
}

void MapPicture::setScene(int scene) { load(scene, UrlManager::getMaxmapurl(scene)); }
void MapPicture::setCard(int scene) { load(scene, UrlManager::getMapcard(scene)); }
void MapPicture::load(int scene, const std::string& file) {
  picture_->setVisible(false);
  if (!Definitions::getScene(scene)) return;
  picture_->loadSkin(file, on(this, [this] { picture_->setVisible(true); }));
}

void MapPicture::show(const Rect& part, Point map) {
  part_ = part;
  if (map.x > 0 && map.y > 0)
    picture_->setUVRect({part.x / map.x, part.y / map.y, part.width / map.x, part.height / map.y});
}

Point MapPicture::at(Point place) const {
  if (part_.width <= 0 || part_.height <= 0) return {};
  return {(place.x - part_.x) * size_.x / part_.width, (place.y - part_.y) * size_.y / part_.height};
}
Point MapPicture::placeAt(Point point) const {
  return {part_.x + point.x * part_.width / size_.x, part_.y + point.y * part_.height / size_.y};
}
