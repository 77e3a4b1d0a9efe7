#pragma once
#include "data/text/ErrorUtil.h"
#include "layout/shengliUI.h"

// A moment of its own for what was won: whoever fights by himself stops, the last one falls, and then the sun
// rises over what there is to take. It stays until the player has chosen, or its owner is gone.
//   const Ref<Victory> victory_ = make<Victory>();
//   victory_->tell({.text = name, .prizes = awards, .best = {"领取", on<&DupTaskView::take>(this, plain)}});
class Victory : public shengliUI {
 public:
  Victory();

  struct Deed {
    std::string label;
    Handler<> does;
  };
  struct News {
    std::string title = ErrorUtil::get("victory.title"), text = {};
    Value prizes = {};  // as a list of slots shows them, the best one last
    Deed best, other = {};
    Handler<> meanwhile = {};  // as it comes
    Handler<> otherwise = {};  // it went without a choice: by a tap, or for another window
    int stillness = 1500;      // milliseconds: the last one lies there, and his number is gone
  };
  void tell(const News& news);
  void withdraw();  // also while it is still to come

 protected:
  void fill(const News& news);

 private:
  void appeared() override;
  void vanished() override;
  void place() override;
  void rise();

  Handler<> meanwhile_, otherwise_;
};
