#include "features/news/MarQuee3D.h"

#include "base/Clock.h"
#include "ui/stage/App.h"

MarQuee3D::MarQuee3D(double width, double height) {
  constexpr int size = 26;
  scrollRect = Rect{0, 0, width, height};
  mouseEnabled = mouseChildren = false;
  textLable_->setIsHtml(true);
  textLable_->setSize(size);
  textLable_->setY((height - size) / 2 - 1);
  addChild(textLable_);
}

void MarQuee3D::setWidth(double width) { scrollRect->width = width; }

void MarQuee3D::pass(const std::string& markup) {
  textLable_->setText(markup);
  began_ = Clock::now();
  App::timer.doFrameLoop(1, on<&MarQuee3D::step>(this));
  step();
}

void MarQuee3D::stop() { App::timer.clearTimer(on<&MarQuee3D::step>(this)); }

void MarQuee3D::step() {
  constexpr double speed = 120;  // units a second
  double x = scrollRect->width - double(Clock::now() - began_) * speed / 1000;
  textLable_->setX(x);
  if (x > -textLable_->textWidth()) return;
  stop();
  passed();
}
