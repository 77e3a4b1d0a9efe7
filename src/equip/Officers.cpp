#include "equip/Officers.h"

#include "data/text/ErrorUtil.h"
#include "people/OtherPlayer.h"

Officers::Officers(const std::array<UIBase3D*, all>& places, const std::array<UILabel*, all>& names) {
  for (size_t i = 0; i < all; ++i) {
    seats_->names[i] = names[i];
    seats_->figures[i] = make<Figure>();
    seats_->figures[i]->setScale(i ? 0.95 : 1.15);
    places[i]->addChild(seats_->figures[i]);
  }
}

void Officers::show(const Ids& ids, const std::string& leader, bool lord) {
  constexpr int absent = 18061;
  seats_->ids = ids;
  seats_->lord = lord;
  for (size_t i = 0; i < all; ++i) {
    seats_->names[i]->setText(i || leader.empty() ? ErrorUtil::get(absent) : leader);
    seats_->figures[i]->dress(nullptr);
    if (!ids[i].isZero()) OtherActions::look(ids[i], on<&Seats::seat>(seats_.get(), ids[i], i));
  }
}

void Officers::Seats::seat(Int64 id, size_t place, const Ref<UsData>& who) {
  if (ids[place] != id) return;  // another one stands there by now
  names[place]->setText(who->nickname());
  place || !lord ? figures[place]->dress(who.get()) : figures[place]->dressAsLord(*who);
}
