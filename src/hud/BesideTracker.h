#pragma once
#include "ui/UI3D.h"

// What the tracker offers beside it, until the next tap: ways to get on with a quest.
class BesideTracker : public UI3D {
 protected:
  explicit BesideTracker(const Ref<UIBase3D>& view);
  void show();

 private:
  void place();
};
