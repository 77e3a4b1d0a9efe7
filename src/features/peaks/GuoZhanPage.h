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
  // There from outside, and along the way if one is on a peak already.
  static void lead(const Value& outside, const Value& inside);

  rongyaoguozhanUI& ui;
};
