#include "loader/Mloading.h"

#include <algorithm>

#include "engine/Instance3D.h"
#include "ui/Colors.h"
#include "ui/stage/App.h"

namespace {
constexpr double barWidth = 917, barHeight = 27, edge = 13.5;
constexpr const char* folder = "assets/loading_m/";
}  // namespace

void coverScreen(UIImage& picture) {
  double width = std::max(StageObj::stageWidth(), StageObj::stageHeight() * 16 / 9);
  picture.setWidth(width);
  picture.setHeight(width * 9 / 16);
  picture.setX((StageObj::stageWidth() - width) / 2);
  picture.setY((StageObj::stageHeight() - width * 9 / 16) / 2);
}

// What was last seen before the loading was over, this screen among it.
static void leaveDevice() { Instance3D::clearTexture(); }

Mloading::Mloading() {
  auto load = [this](UIImage& image, const std::string& file) {
    image.loadSkin(file, on<&Mloading::place>(this));
    addChild(&image);
  };
  load(*background_, "assets/loadbg3.jpg");
  load(*title_, std::string(folder) + "title.wdp");
  load(*groove_, std::string(folder) + "jd.wdp");
  load(*fill_, std::string(folder) + "lan.wdp");
  for (auto [label, size] : {std::pair(status_.get(), 20), {tip_.get(), 22}}) {
    label->setAlign("center");
    label->setSize(size);
    label->setColor(Colors::text);
    label->setWidth(barWidth);
    label->setHeight(size + 8);
    label->mouseEnabled = false;
    addChild(label);
  }
  status_->setGlow(0.8);
  setLables("准备加载……");
  App::stage.pushMeagss(App::RESIZE, on<&Mloading::place>(this));
  place();
}

void Mloading::setpercent(int percent) {
  percent_ = std::clamp(percent, 0, 100);
  // Narrower than its own round ends it would be squeezed; it starts as a whole drop.
  fill_->setVisible(percent_ > 0);
  fill_->setWidth(std::max(2 * edge, barWidth * percent_ / 100));
}

void Mloading::setScene(Scene3D* scene) {
  UIBase3D::setScene(scene);
  showing = scene;
  if (!scene) Loop::timer.doOnce(1000, on<leaveDevice>());
}

void Mloading::place() {
  coverScreen(*background_);
  double left = (StageObj::stageWidth() - barWidth) / 2, top = StageObj::stageHeight() - 150;
  title_->setX((StageObj::stageWidth() - title_->width()) / 2);
  title_->setY(StageObj::stageHeight() * 0.12);
  for (UIImage* part : {groove_.get(), fill_.get()}) {
    part->setSizeGrid({edge, edge, edge, edge});
    part->setX(left);
    part->setY(top);
    part->setHeight(barHeight);
  }
  groove_->setWidth(barWidth);
  setpercent(percent_);
  status_->setX(left);
  status_->setY(top - 1);
  tip_->setX(left);
  tip_->setY(top + 44);
}
