#pragma once
#include "layout/fangchenmiUI.h"

// Registers the player's name and identity number with a service that tells adults from minors.
class WallowWindow : public fangchenmiUI {
 public:
  WallowWindow();

 private:
  void submit();
  void replyReceived(int code);
};
