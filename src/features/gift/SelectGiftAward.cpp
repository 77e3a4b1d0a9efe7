#include <algorithm>

#include "data/ItemUtil.h"
#include "data/MoreUtil.h"
#include "data/table/Tables.h"
#include "data/text/ColorUtil.h"
#include "game/Feature.h"
#include "item/UseItem.h"
#include "layout/xiaoxi_renxuanUI.h"
#include "ui/gallery/Gallery.h"
#include "widgets/Basebox.h"

namespace {

struct Choice : MovingSlot {
  Choice() { isShowJianTou = true; }
};

// Shows what lies in a gift, which it is opened with, and opens that for the thing that the player chose.
class SelectGiftAward : public xiaoxi_renxuanUI {
 public:
  SelectGiftAward() : xiaoxi_renxuanUI(Nested().with<slotUI, Choice>()) {
    list_gezi->selectHandler = on<&SelectGiftAward::select>(this);
    but_cz->clickHandler = on(this, [this] {
      UseItem::s_useitem(gift_, {.choice = list_gezi->selectedIndex()});
      close();
    });
  }

  void setDataSource(const Value& gift) override {
    auto* record = gift.native<PropsVO>();
    if (!record) return;
    gift_ = *record;
    const Value& award = Definitions::getGAMEGIFT(gift_.cid)["award"][0];
    Value things = Value::list();
    for (size_t i = 0; i < award["award_item"].size(); ++i)
      if (Ref<DragVO> thing = MoreUtil::getVobycid(award["award_item"][i])) {
        thing->counts = award["award_num"][i].i();
        things.push(thing);
      }
    list_gezi->setArray(things);
    auto fits = std::ranges::find_if(
        things, [](const Value& thing) { return !ItemUtil::isItemJopOrSex(thing.native<DragVO>()->cid); });
    list_gezi->setSelectedIndex(-1);
    list_gezi->setSelectedIndex(fits == things.end() ? 0 : int(fits - things.begin()));
  }

 private:
  void select(int index) {
    for (size_t i = 0; i < list_gezi->cells().size(); ++i)
      list_gezi->cells()[i]->setSelected(int(i) == index);
    auto* thing = list_gezi->getItem(index).native<PropsVO>();
    if (!thing) return;
    txt_desc->setText(thing->name + " ×" + std::to_string(thing->counts));
    txt_desc->setColor(ColorUtil::quality(thing->color));
  }

  ItemAt gift_;
};
const Feature feature = Feature().window<SelectGiftAward>("SelectGiftAward");

const Gallery::Window sample("SelectGiftAward", [] {
  Value gifts = Definitions::getGAMEGIFT();
  for (auto [cid, gift] : gifts.items())
    if (gift["award"][0]["award_item"].size() > 3)
      return UIopenManager::Open(
          {.type = "SelectGiftAward", .action = MenuParams::OPEN, .tag = MoreUtil::getVobycid(cid)});
});

}  // namespace
