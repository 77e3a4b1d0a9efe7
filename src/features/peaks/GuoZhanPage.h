#pragma once
#include "features/peaks/Peaks.h"
#include "layout/rongyaoguozhanUI.h"

// A page of the window `guozhan`, whose layout holds the controls of all.
class GuoZhanPage : public Counted {
 public:
  explicit GuoZhanPage(rongyaoguozhanUI& window) : ui(window) {}
  static Ref<GuoZhanPage> mountains(rongyaoguozhanUI&window), today(rongyaoguozhanUI&window),
      renown(rongyaoguozhanUI&window), shop(rongyaoguozhanUI&window);

  virtual void open() {}  // the player turns to it: it asks for what it shows
  virtual void show() = 0;
  virtual void close() {}

 protected:
  // There from outside, or if one is on a peak already, to one of the places on it. Each is a scene, who
  // stands there, and a cell unless it is his.
  static void lead(const Value& outside, const Value& inside);

  rongyaoguozhanUI& ui;
};
