#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "base/Geometry.h"
#include "engine/BasicEngine3D.h"

// The game as it is shipped, on a realm of this machine: somebody signs in, stands in the first town, and
// does what a mark wants to know about.
class Played {
 public:
  using Figures = std::map<std::string, double>;
  // Measured in a process of its own, which `mark`, the name of whoever calls, starts; this one is the realm.
  // Empty when the game could not be entered.
  static Figures in(const std::string& mark, void (*measure)(Played&, Figures&));

  // On a device, or on the one that only records.
  bool enter(Ref<BasicEngine3D> engine);
  bool frames(
      int milliseconds, const std::function<bool()>& until = [] { return false; });
  static double cpuTime();  // milliseconds of this thread's own work

  // Of each frame since `watch`, in milliseconds of own work: nobody else's can make it longer.
  void watch() { times_.clear(); }
  double longest() const;
  double sum() const;

 private:
  void frame();

  Ref<BasicEngine3D> engine_;
  Ref<Counted> loader_;
  std::vector<double> times_;
};

// 200 players and 100 beasts about the own character, each in clothes of his own. They run to and fro, strike
// and are hit.
class Fight {
 public:
  Fight();
  ~Fight();
  void frame();

 private:
  void act(int i);
  std::vector<Point> places_;
  int step_ = 0;
};
