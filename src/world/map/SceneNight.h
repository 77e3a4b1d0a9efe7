#pragma once
#include <array>
#include <string>

#include "base/Value.h"
#include "engine/GameObject3D.h"
#include "engine/QuadBatch.h"

// The ground by night, or in a light of its own. People stand above it: they lose less of their colours, and
// flames and lamps keep theirs. The row of the place's light says how:
//
//   "night": "#5a5cae"               the ground is multiplied by it, but where lamps and windows shine
//   "sides": ["#ff8a6c", "#cfc8f4"]  by the first in its left half, by the second in the right one
//
// `nights` in map/legend.json says which maps know where their lamps are. Whoever carries a light
// (Thing::setLight), the own character among them, brightens the ground, and what stands in none is darker.
class SceneNight : public GameObject3D {
 public:
  SceneNight();
  void show(int scene);

  using Tone = std::array<double, 3>;
  static const Tone& onPeople();  // what their colours are multiplied by
  static bool isDark();           // whoever carries a light shows it

  void draw(QuadBatch& quads);  // for its material

 private:
  Tone left_{}, right_{};
  bool shown_ = false;
  int scene_ = 0;
  int64_t falls_ = 0;  // since when, in milliseconds
  std::string file_;
  const Ref<TextureSet> white_;
  Ref<TextureSet> unlit_;  // where no lamp shines; null: nobody knows of any
};
