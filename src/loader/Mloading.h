#pragma once
#include "ui/UIImage.h"
#include "ui/UILabel.h"

// The loading screen: the evening, a bar, what is being done, and a tip. It needs no picture pack.
class Mloading : public UIBase3D {
 public:
  Mloading();

  void setLables(const std::string& text) { status_->setText(text); }
  std::string getText() const { return status_->text(); }
  void setpercent(int percent);
  void setMtishi(const std::string& tip) { tip_->setText(tip); }

  bool isReady() const { return background_->ready(); }  // else its words would lie on what is behind it

  void setScene(Scene3D* scene) override;
  inline static bool showing = false;  // one is on the screen

 private:
  void place();

  const Ref<UIImage> background_ = make<UIImage>(), title_ = make<UIImage>();
  const Ref<UIImage> groove_ = make<UIImage>(), fill_ = make<UIImage>();
  const Ref<UILabel> status_ = make<UILabel>(), tip_ = make<UILabel>();
  int percent_ = 0;
};

// Covers the screen with a picture of 16:9 and keeps its middle in sight.
void coverScreen(UIImage& picture);
