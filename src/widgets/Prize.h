#pragma once
#include "layout/prizeUI.h"

// Every `Prize` of a layout. Its record is what a page shows, with all that it gives; the best of that stands
// there, and nothing when it gives nothing.
class Prize : public prizeUI {
 public:
  Prize() { setVisible(false); }
  void setDataSource(const Value& shown) override;
};
