#pragma once
#include "ui/UI3D.h"
#include "ui/UIImage.h"
#include "ui/UILabel.h"

// How far the own character is on its way to the next level, along the lower edge of the screen.
class ZhuKongExpView : public UI3D {
 public:
  ZhuKongExpView();

 private:
  void place();
  void playerexpchange();
  void show(double level);

  const Ref<UIImage> ground_ = make<UIImage>("white"), bar_ = make<UIImage>("white"),
                     end_ = make<UIImage>("white");
  const Ref<UILabel> expLabel_ = make<UILabel>();
  std::vector<Ref<UIImage>> spaces_;  // between the tenths
  double shown_;                      // the level, and the part of the next one
};
