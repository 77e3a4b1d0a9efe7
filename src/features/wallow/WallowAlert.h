#pragma once
#include "layout/fangchenmitishiUI.h"

// A reminder of how long the player has been online.
class WallowAlert : public fangchenmitishiUI {
 public:
  static WallowAlert& Instance();
  WallowAlert();

  void alertText(const std::string& html);
};
