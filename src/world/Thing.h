#pragma once
#include "data/ThingData.h"
#include "world/MapPoint.h"
#include "world/MulitBody.h"
#include "world/Thing2d.h"

// Whatever stands on the map: its record, its cell and place, its body, and whether it is near enough to the
// own character to be seen. ThingSprite makes and keeps them.
class Thing : public MapPoint {
 public:
  explicit Thing(Ref<ThingData> data);

  const Ref<ThingData> data;
  std::string id() const;  // by which it is found among all actors

  Rect outline{-30, -80, 60, 100};  // what a finger hits, from where it stands
  virtual double headHeight() const { return outline.height; }

  const Ref<MulitBody> body = make<MulitBody>();
  const Ref<Thing2d> sprite = make<Thing2d>(*this);  // over its head

  void setPlace(Point place) override;
  Point pathPosition() const { return cell_; }  // of a walking one the cell that it comes to
  void setPathPosition(Point cell);             // puts it there

  bool inView() const { return inView_; }
  virtual bool isInView() const;  // by the place of the own character
  void updateInViewState();       // comes and goes accordingly
  void removed();                 // fades, and is off the map then
  void leaveMap();                // at once
  bool onMap() const { return body->maplayer(); }

  double alpha() const { return alpha_; }
  void setAlpha(double alpha);
  bool visible() const { return body->visible(); }
  void setVisible(bool visible);

  virtual bool hoverTest(Point place) const { return false; }  // a finger there means this one

  virtual void update(double milliseconds);  // since the last frame

 protected:
  void enterCell(Point cell);  // walks there
  virtual void cellChanged() { updateInViewState(); }
  virtual void onEnterView() {}  // for the first time, or again
  double getStandAlpha() const;  // half hidden on some cells
  void fadeTo(double alpha, double milliseconds);

 private:
  Point cell_;
  bool inView_ = false;
  double alpha_ = 1, fadeGoal_ = 1, fadeSpeed_ = 0;  // the speed in parts a millisecond
};
