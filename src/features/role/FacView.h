#pragma once
#include "layout/dialog_btnUI.h"
#include "net/RoleVO.h"

// A place for a character. It shows who stands there, a class that a new one could have, or that it
// is free.
class FacView : public dialog_btnUI {
 public:
  void show(const RoleVO* role);  // null: it is free
  void setSelect(bool on);

 private:
  const std::string level_ = view_name->lab_lv->text();  // "{0}级"
  const double top_ = view_name->y();
};
