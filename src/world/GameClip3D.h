#pragma once
#include "engine/sprite/MovieClip3D.h"
#include "game/AnmationdataManger.h"

// One part of an actor's body, or an effect of pictures: shows a movement of a model, seen from one side.
//   clip->setSourcedata(AnCategory::USER, "u1");
//   clip->SetAction(AnConst::RUN);
// What it shows stays until the next movement has arrived.
class GameClip3D : public MovieClip3D {
 public:
  void setSourcedata(std::string_view category, std::string_view cid);  // "" shows nothing
  bool shows(std::string_view category, std::string_view cid) const {
    return cate_ == category && cid_ == cid;
  }

  // Begins the movement anew. With `once` it stays on the last picture and calls. `speed` is the time of a
  // picture, 0 the movement's own.
  void SetAction(int action, bool once = false, Handler<MovieClip3D*> fun = {}, int speed = 0);
  void prepare(int action);  // will be wanted at once some day
  void setDir(int dir);

  int loadBaseType = 0;  // stands in for a model that has yet to arrive: 1 a man in his shirt, 2 a woman

  // Shows its own pictures in this one's time.
  void pushNode(const Ref<GameClip3D>& child);

  void setStopGary(bool stop);  // petrified: gray, and stands still

  void play() override;
  void update(double time) override;

 private:
  Ref<ActionData> find(int action) const;
  void load(int frame);
  void show(int frame);
  void showFrame(int index) override;

  std::string cate_, cid_;
  int action_ = 0, dir_ = 5, speed_ = 0;
  Ref<ActionData> data_;   // wanted
  Ref<ActionData> shown_;  // the same, or what stands in for it
  Ref<ActionData> prepared_;
  std::span<const ActionData::Frame> frames_;
  bool follows_ = false;  // another clip
  std::vector<Ref<GameClip3D>> ClipNode_;
};
