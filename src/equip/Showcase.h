#pragma once
#include "equip/Figure.h"
#include "layout/prizeUI.h"

// What somebody gets, alive, in place of a still `Prize`: light over the best of it, and beside that the own
// figure in all that can be worn, also of what lies in gifts.
//   showcase_->show(gift["items"]);
class Showcase : public Counted {
 public:
  explicit Showcase(prizeUI& prize);
  void show(const Value& items);  // records {cid, count}

 private:
  prizeUI& prize_;
  const Ref<Figure> figure_ = make<Figure>();
};
