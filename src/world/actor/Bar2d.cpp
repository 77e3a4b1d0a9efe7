#include "world/actor/Bar2d.h"

#include <algorithm>

namespace {
constexpr double width = 50, height = 2, rim = 1;
}

Bar2d::Bar2d() : health_(addRow(-height - 2 * rim, "png.comp.xiaohong")) {}

Bar2d::Row Bar2d::addRow(double y, const char* skin) {
  auto add = [&](const char* skin, double rim) {
    auto image = make<UIImage>(skin);
    image->setSizeGrid({});
    image->setPosition(-width / 2 - rim, y - rim);
    image->setSize(width + 2 * rim, height + 2 * rim);
    addChild(image);
    return image;
  };
  y += rim;
  auto ground = add("png.comp.xiaokuang", rim);
  return {ground, add(skin, 0)};
}

void Bar2d::fill(const Row& row, double part) { row.fill->setWidth(width * std::clamp(part, 0.0, 1.0)); }

void Bar2d::setValue(double health) { fill(health_, health); }

void Bar2d::setNgValue(double power) {
  if (!power_.fill) power_ = addRow(0, "png.comp.xiaohuang");
  fill(power_, power);
}
