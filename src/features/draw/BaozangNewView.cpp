#include "features/draw/Draw.h"
#include "game/Feature.h"
#include "game/UserData.h"
#include "layout/baozhangUI.h"
#include "widgets/Purse.h"
#include "widgets/TabPane.h"

namespace {

class BaozangNewView : public baozhangUI {
 public:
  BaozangNewView() {
    Purse::follow(*lab_yuanbao, MoneyUtil::Yuanbao);
    whileShown(jifenchange, on<&BaozangNewView::showPoints>(this));
    whileShown(baozangPage, on<&TabPane::open>(pane_.get()));
  }

  // Who leads to the exchange says which shelf.
  void setDataSource(const Value& shelf) override {
    if (pane_->shown()) pane_->shown()->setDataSource(shelf);
  }

 private:
  void appeared() override {
    pane_->open(curIndex);
    SendEvent(s_baozangjilu, true);
    SendEvent(UPDATE_WISH);
    showPoints();
  }
  void vanished() override { SendEvent(s_baozangjilu, false); }
  void showPoints() {
    lab_jifen->setText(ErrorUtil::get("draw.points", UserData::getInstance().data->ChoujiangJifen));
  }

  const Ref<TabPane> pane_ = make<TabPane>(*tabs, "baozang", page.get());
};

const Feature feature = Feature().window<BaozangNewView>("baozang").button({.name = "btn_baozang",
                                                                            .skin = "png.states.round-draw",
                                                                            .label = "寻宝",
                                                                            .window = "baozang",
                                                                            .where = MenuButton::corner,
                                                                            .order = 4});

}  // namespace
