#pragma once
#include "engine/effect/Effect.h"

class Animal;

// The light of a special ring. It circles whoever wears it, and comes after him when he walks.
class TejieEff : public Counted {
 public:
  TejieEff(const std::string& name, double speed);  // degrees a millisecond
  ~TejieEff() override;
  void upDate(const Animal& wearer, double milliseconds);

 private:
  const Ref<Effect> effect_;  // null when there is none of that name
  const double speed_;
  double turned_ = 0;
  std::optional<Point> middle_;  // of its circle, on the ground's layer
};
