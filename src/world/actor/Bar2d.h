#pragma once
#include "ui/UIImage.h"

// The health over a head, and of players their inner power below it. Its place is the middle of both.
class Bar2d : public GameObject3D {
 public:
  Bar2d();

  void setValue(double health);   // parts of the whole
  void setNgValue(double power);  // the first one adds the row

 private:
  struct Row {
    Ref<UIImage> ground, fill;
  };
  Row addRow(double y, const char* skin);
  static void fill(const Row& row, double part);

  Row health_, power_;
};
