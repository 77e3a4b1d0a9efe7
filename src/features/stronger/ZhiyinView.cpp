#include <fmt/format.h>

#include <algorithm>

#include "game/Feature.h"
#include "layout/zhiyinUI.h"

namespace {

// Three pages of pictures for those who are new here.
class ZhiyinView : public zhiyinUI {
 public:
  ZhiyinView() {
    but_zuo->clickHandler = on<&ZhiyinView::turn>(this, -1);
    but_you->clickHandler = on<&ZhiyinView::turn>(this, 1);
    turn(0);
  }

 private:
  void turn(int by) {
    constexpr int count = 3;
    page_ = std::clamp(page_ + by, 1, count);
    pages->setSelectedIndex(page_ - 1);
    but_zuo->setDisabled(page_ == 1);
    but_you->setDisabled(page_ == count);
    lab_ys->setText(fmt::format("{}/{}", page_, count));
  }

  int page_ = 1;
};

const Feature feature = Feature().window<ZhiyinView>("Zhiyin");

}  // namespace
