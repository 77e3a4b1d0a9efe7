#pragma once
#include <string>

#include "game/AnmationdataManger.h"
#include "ui/UIImage.h"

// A moving figure in a window: shows the pictures of an animation one after the other, over and over, while
// it is on the screen. Its place is the middle of the animation's frame, and no finger reaches it.
//   figure->setSourcedata(AnCategory::USER, "juese2_1");
class GameClip2D : public UIImage {
 public:
  GameClip2D() { mouseEnabled = false; }

  int frameSpeed = 130;  // milliseconds that a picture stays

  // The former figure stands there until this one has arrived.
  void setSourcedata(std::string_view category, std::string_view name);

  // As large as this room above its feet allows, whatever it shows.
  void fit(double width, double height) {
    room_ = {width, height};
    fill();
  }

  // Another movement, once, when its pictures are there; see AnConst. What moves with it does the same.
  void act(int action);

  // One that moves with this one, picture by picture: what it holds, or wings on its back. It is not seen
  // before this one.
  void AddClip(const Ref<GameClip2D>& clip) {
    clip->led_ = true;
    clip->setVisible(shown_);
    clips_.push_back(clip);
  }

  void setScene(Scene3D* scene) override;

 private:
  void arrive();
  void begin();
  void show(const Ref<ActionData>& data);
  void showFrame();
  void fill();
  void step();
  template <class F>
  void each(F f) {  // this one and those that move with it
    f(*this);
    for (auto& clip : clips_) f(*clip);
  }

  std::string category_, model_;
  Ref<ActionData> wanted_, shown_;
  Ref<ActionData> act_;  // to be shown once
  bool acts_ = false;
  std::vector<Ref<GameClip2D>> clips_;
  bool led_ = false;  // by another one
  size_t frame_ = 0;
  Point room_;  // nothing: it keeps its scale
};
