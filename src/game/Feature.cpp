#include "game/Feature.h"

std::vector<Feature::Maker>& Feature::makers() {
  static std::vector<Maker> all;
  return all;
}

std::vector<Ref<BaseControl>> Feature::enter() {
  std::vector<Ref<BaseControl>> controls;
  for (Maker maker : makers()) controls.push_back(maker());
  return controls;
}
