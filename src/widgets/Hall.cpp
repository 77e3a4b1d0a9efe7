#include "widgets/Hall.h"

#include <algorithm>

#include "game/RedDot.h"

Hall::Hall(std::string window, List& entries, Box& place)
    : window_(std::move(window)), entries_(entries), place_(place) {
  entries_.selectHandler = on<&Hall::choose>(this);
  pushMeagss(EventControl::up_reddot, on<&Hall::mark>(this));
}

void Hall::show(int index) {
  pages_ = Feature::pages(window_);
  std::erase_if(pages_, [](const Page& page) { return page.open && !page.open(); });
  mark();
  auto asked = std::ranges::find(pages_, index, &Page::index);
  entries_.setSelectedIndex(-1);
  entries_.setSelectedIndex(asked == pages_.end() ? 0 : int(asked - pages_.begin()));
}

void Hall::mark() {
  if (!entries_.scene()) return;  // until it appears
  Value rows = Value::list();
  for (const Page& page : pages_)
    rows.push(Value::object(
        {{"title", page.title}, {"dot", RedDot::lit(window_ + "." + std::to_string(page.index))}}));
  entries_.setArray(rows);
}

void Hall::choose(int row) {
  if (size_t(row) >= pages_.size()) return;
  const Page& page = pages_[row];
  Ref<View>& view = made_[page.index];
  if (!view) view = page.make();
  place_.removeAllChild();
  place_.addChild(view);
}
