#include "game/Feature.h"
#include "item/ItemDataManager.h"
#include "item/UseItem.h"
#include "layout/npc_cangkuUI.h"
#include "widgets/onTap.h"

using namespace SequenceUtil;

namespace {

// What one does not carry, at an innkeeper's.
class NpcCangKuView : public npc_cangkuUI {
 public:
  NpcCangKuView() {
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
    const ItemDataManager::Items& all = ItemDataManager::items(where);
    Value records = Value::list();
    int filled = 0;
    for (int i = 0; i < cells; ++i) {
      Ref<PropsVO> item = size_t(i) < all.size() ? all[size_t(i)] : nullptr;
      records.push(item ? Value(item) : Value());
      filled += bool(item);
    }
    list.setArray(records);
    count.setText(std::to_string(filled) + "/" + std::to_string(cells));
  }

  void move(const PropsVO& item) {
    constexpr int fetch = 100317, deposit = 100318;
    ItemAt(item).send(GetType(item.id) == sCangKu ? fetch : deposit, item.counts);
  }
};

constexpr int keeper = 10;  // his trade
const Feature feature = Feature().window<NpcCangKuView>("cangku").npc(keeper, "cangku");

}  // namespace
