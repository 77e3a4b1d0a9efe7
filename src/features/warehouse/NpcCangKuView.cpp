#include <algorithm>

#include "game/Feature.h"
#include "item/ItemDataManager.h"
#include "item/UseItem.h"
#include "layout/npc_cangkuUI.h"
#include "tips/TipsButView.h"
#include "widgets/Basebox.h"
#include "widgets/onTap.h"

using namespace SequenceUtil;

namespace {

void deposit(const ItemAt& item, int count) { item.send(100318, count); }
void fetch(const ItemAt& item, int count) { item.send(100317, count); }

// What one does not carry, at an innkeeper's. A tap moves all of a thing; its tip asks how many.
class NpcCangKuView : public npc_cangkuUI {
 public:
  NpcCangKuView() : npc_cangkuUI(Nested().with<slotUI, MovingSlot>()) {
    for (List* list : {store.get(), bag.get()})
      onTap(*list, on(this, [this, list](int index) {
        if (auto* item = list->getItem(index).native<PropsVO>()) move(*item);
      }));
    but_zl->clickHandler = on([] { UseItem::sort(sCangKu); });
    but_zl2->clickHandler = on([] { UseItem::sort(sBag); });
    for (auto& event : {EventControl::UPDATE_AFTER_ITEMCHANGE, EventControl::bagitemlenchange})
      whileShown(event, on<&NpcCangKuView::show>(this));
  }

 private:
  void appeared() override {
    SendEvent(EventControl::s_itemlistbuyseq, int(sCangKu));
    show();
  }

  void show() {
    constexpr int cells = 90;
    fill(*store, *lab_value, sCangKu, cells);
    fill(*bag, *carried, sBag, ItemDataManager::baglen());
  }
  static void fill(List& list, UILabel& count, int where, int cells) {
    list.setArray(Items::lying(where, cells));
    auto filled = std::ranges::count_if(list.array(), [](const Value& item) { return !item.none(); });
    count.setText(std::to_string(filled) + "/" + std::to_string(cells));
  }

  void move(const PropsVO& item) { (GetType(item.id) == sCangKu ? fetch : deposit)(item, item.counts); }
};

[[maybe_unused]] const bool store =
    TipsButView::add({sCangKu, [] { return UIopenManager::isOpen("cangku"); }, deposit, fetch});
constexpr int keeper = 10;  // his trade
const Feature feature = Feature().window<NpcCangKuView>("cangku").npc(keeper, "cangku");

}  // namespace
