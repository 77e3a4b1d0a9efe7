#pragma once
#include <vector>

#include "base/Value.h"
#include "engine/GameObject3D.h"
#include "engine/QuadBatch.h"

// The light of a place, over its ground and people and below their names: mist from above and dark corners.
// The table `light` says how, by scene:
//
//   "10100": {"above": "#c2525a80", "reach": 0.36, "corners": "#3d2a5880"}
//
// Colours are #RRGGBBAA, `reach` is a part of the screen's height, and `all` lies over the whole of it. Where
// the air is clear nothing is drawn. A scene without a row has the light of the one whose map it uses.
class SceneLight : public GameObject3D {
 public:
  SceneLight();
  static const Value& of(int scene);  // its row
  void show(const Value& row);

  void draw(QuadBatch& quads);  // for its material

 private:
  void mix(double width, double height);

  Value row_;
  double width_ = 0, height_ = 0;     // of the screen that the vertices are for
  std::vector<QuadVertex> vertices_;  // four a quad
  const Ref<TextureSet> white_;
};
