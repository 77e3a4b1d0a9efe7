#pragma once
#include <cmath>

#include "ui/UIBase3D.h"

// A container. It has the size that it was given, else that of what is in it; a size never scales it.
class Box : public UIBase3D {
 public:
  double width() const override { return std::isnan(width_) ? measureWidth() : width_; }
  double height() const override { return std::isnan(height_) ? measureHeight() : height_; }
  void setWidth(double width) override { width_ = width; }  // not-a-number: measure again
  void setHeight(double height) override { height_ = height; }
  bool hasWidth() const { return !std::isnan(width_); }  // it was given one
  bool hasHeight() const { return !std::isnan(height_); }

  void removeAllChild() override;  // closes the dialogs among them

 private:
  double width_ = NAN, height_ = NAN;
};

// What layouts call a container that has nothing to it.
class Container : public Box {};
