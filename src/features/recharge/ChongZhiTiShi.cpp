#include "data/ErrorUtil.h"
#include "data/MoneyUtil.h"
#include "game/Feature.h"
#include "layout/chongzhitishiUI.h"

namespace {

constexpr const char* firstGift = "shouci";

// Too few ingots for something: how many are missing, and the way to more. The tab says what the player
// lacks.
class ChongZhiTiShi : public chongzhitishiUI {
 public:
  ChongZhiTiShi() {
    but_chongzhi->clickHandler = on(this, [this] {
      close();
      MoneyUtil::chongzhi();
    });
    but_huodong->clickHandler =
        on([] { UIopenManager::Open({.type = firstGift, .action = MenuParams::OPEN}); });
  }

 private:
  void appeared() override {
    constexpr int texts = 200520, missing = 200530;
    int amount = dataSource().i();
    lab_txt->setText(amount > 0 ? ErrorUtil::get(missing, amount)
                                : ErrorUtil::getArray(texts)[size_t(curIndex) % 3]);
    but_huodong->setVisible(UIopenManager::isKnown(firstGift));
  }
};

const Feature feature = Feature().window<ChongZhiTiShi>("ChongZhiTiShi", {.anew = true});

}  // namespace
