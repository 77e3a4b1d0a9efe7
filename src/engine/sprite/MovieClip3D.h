#pragma once
#include <vector>

#include "engine/sprite/Image3D.h"

// A sprite that steps through the frames of an atlas. Nothing is shown before play().
class MovieClip3D : public Image3D {
 public:
  explicit MovieClip3D(double imageScaleY = 1) : Image3D(0, 0, 1, imageScaleY) {}

  // Where the frames lie in the texture of that key, in its pixels. Stops the clip and goes to its start. The
  // texture must be in the asset queue when the clip plays; without frames it runs through 8 empty ones.
  void setAnimation(std::vector<Rect> rects, std::string keyName);
  int frameLen() const { return rects_.empty() ? 8 : int(rects_.size()); }

  int frameSpeed = 100;    // milliseconds that a frame stays
  bool frameloop = false;  // plays once: stays on the last frame and calls
  Handler<MovieClip3D*> loopfun;

  virtual void play();  // shows the frame and goes on from it
  void stop() { isPlaying_ = false; }
  void gotoAndPlay(int frame);  // past the end: the first one
  int currframe() const { return frame_; }
  bool isPlaying() const { return isPlaying_; }
  bool isEndframe() const { return ended_; }  // it began anew with this frame, or is over

  void update(double time) override;

 protected:
  virtual void showFrame(int index);  // its part of the texture, in its size
  const std::vector<Rect>& rects() const { return rects_; }

 private:
  void imageLoader_complete(AssetLoader& loader) override;

  std::vector<Rect> rects_;
  std::string keyName_;
  int frame_ = 0;
  double lastTimer_ = 0;  // when the frame was shown
  bool isPlaying_ = false;
  bool ended_ = false;
};
