#pragma once
#include "ui/UIImage.h"
#include "ui/UILabel.h"

// A bar that fills, with what is being done on it and a tip below, which in the beginning is what every game
// has to say. It needs no picture pack: a start script that fetches something of its own can show one.
class Loading : public UIBase3D {
 public:
  explicit Loading(double loadingwidth = 723, const std::string& folder = "assets/loading/");

  void setLables(const std::string& text) { status_->setText(text); }
  std::string getText() const { return status_->text(); }
  void setpercent(int percent);
  void setMtishi(const std::string& tip) { tip_->setText(tip); }

 private:
  void drawn();

  const double loadingwidth_;
  const Ref<UIImage> groove_ = make<UIImage>(), fill_ = make<UIImage>();
  const Ref<UILabel> status_ = make<UILabel>(), tip_ = make<UILabel>();
  int percent_ = 0;
};
