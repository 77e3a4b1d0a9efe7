#pragma once
#include "engine/GameObject3D.h"

// What flies from an attacker to his target. It puts itself on the scene, and leaves it when it is there.
class ArrowEffect : public GameObject3D {
 public:
  // Both are places on the map.
  static void play(int skill, Point from, Point to, Handler<> arrived);

  ArrowEffect(Point from, Point to, double flight);
  void update(double time) override;

 private:
  const Point from_, to_;
  const double flight_;  // milliseconds
  double start_ = 0;     // 0 until the first frame
};
