#pragma once
#include "ui/UILabel.h"

// A window through which a line passes, from right to left. All of them lie in one place, beside the next
// goal and below the events in the corner: each waits until the lines before its own have passed.
class MarQuee3D : public UIBase3D {
 public:
  static constexpr double wide = 520;  // with whoever speaks
  static void place(UIBase3D& strip);

  MarQuee3D(double width, double height);
  void setWidth(double width) override;

  Handler<> comes;   // it is the line's turn
  Handler<> passed;  // nothing of it is in view any more

  void pass(const std::string& markup);

 private:
  void begin();
  void step();

  const Ref<UILabel> textLable_ = make<UILabel>();
  int64_t began_ = 0;
};
