#pragma once
#include "ui/UILabel.h"

// A window through which a line passes, from right to left.
class MarQuee3D : public UIBase3D {
 public:
  MarQuee3D(double width, double height);
  void setWidth(double width) override;

  Handler<> passed;  // nothing of it is in view any more

  void pass(const std::string& markup);
  void stop();

 private:
  void step();

  const Ref<UILabel> textLable_ = make<UILabel>();
  int64_t began_ = 0;
};
