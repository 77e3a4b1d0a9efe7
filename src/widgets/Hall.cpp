#include "widgets/Hall.h"

#include <algorithm>

#include "game/JionPanel.h"
#include "game/RedDot.h"

Hall::Hall(std::string name, List& entries, Box& place)
    : name_(std::move(name)), entries_(entries), place_(place) {
  entries_.selectHandler = on<&Hall::choose>(this);
  pushMeagss(EventControl::up_reddot, on<&Hall::refresh>(this));
  pushMeagss(EventControl::upopentimedata, on<&Hall::refresh>(this));
}

void Hall::show(int id) {
  chosen_ = id;
  refresh();
}

void Hall::refresh() {
  if (!entries_.scene()) return;  // until it appears
  there_ = Feature::entries(name_);
  Value rows = Value::list();
  for (const Entry& entry : there_)
    rows.push(Value::object(
        {{"title", entry.title}, {"dot", RedDot::lit(name_ + "." + std::to_string(entry.id))}}));
  entries_.setArray(rows);
  auto chosen = std::ranges::find(there_, chosen_, &Entry::id);
  int row = chosen == there_.end() ? 0 : int(chosen - there_.begin());
  entries_.setSelectedIndex(row);
  choose(row);
}

void Hall::choose(int row) {
  if (size_t(row) >= there_.size()) return place_.removeAllChild();
  const Entry entry = there_[size_t(row)];
  chosen_ = entry.id;
  Ref<View>& view = made_[entry.id];
  const Page* page = Feature::page(name_, entry.page);
  if (!view && page) {
    view = page->make();
    if (entry.id != entry.page) view->setDataSource(Value::object({{"id", entry.id}}));
  }
  if (view && view->scene()) return;
  place_.removeAllChild();
  if (view) place_.addChild(view);
}
