#pragma once
#include "game/Feature.h"
#include "ui/Group.h"

// The tabs of a window, and which of them are there and open to the own character by now: the table
// "system_open" says so, by the window's name and the tab's place. A closed one is grey and names its level;
// a tap tells what else it needs.
//
//   const Ref<TabPane> pane_ = make<TabPane>(*tabs, "zb_zhuzao");          // pages of the window's own
//   pane_->handler = on<&ViewStack::setSelectedIndex>(pages.get());
//
//   const Ref<TabPane> pane_ = make<TabPane>(*tabs, "juese", page.get());  // those that features bring
//   void appeared() override { pane_->open(curIndex); }
//
// The layout has a button for each of the window's own tabs, or as many as there can be pages.
class TabPane : public Counted {
 public:
  TabPane(Tab& tabs, std::string window, Box* page = nullptr);

  bool isHero = false;   // all wait for a companion of the sixth grade
  Handler<int> handler;  // another one is shown, or the same is opened again; places count from 0

  void open(int place);  // also a closed one; one that is not there gives way to the first
  void refresh();        // some may be there now that were not before
  int index() const { return index_; }
  View* shown() const { return page_; }  // what a feature brought; null: nothing

 private:
  struct Entry {
    Ref<UIButton> button;
    int place;
    std::string title;  // to which a closed one adds its level
  };
  void close(const Entry& entry, bool closed);
  void choose(int button);

  const Ref<Tab> tabs_;
  const Ref<Box> holder_;
  const std::string window_;
  std::vector<Entry> entries_;
  std::map<int, Ref<View>> pages_;  // each is made when it is first shown
  Ref<View> page_;
  double gap_ = 0;  // between them, as their layout has it
  int index_ = -1;
};
