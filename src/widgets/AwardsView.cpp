#include "widgets/AwardsView.h"

#include "data/MoneyUtil.h"
#include "data/text/ErrorUtil.h"
#include "widgets/Purse.h"

AwardsView::AwardsView(Kind kind) : kind_(std::move(kind)) {
  lines->renderHandler = on(this, [this](UIBase3D* cell, int) {
    auto* line = static_cast<awardsLinesUI*>(cell);
    Awards::offer(*line->take, *line, activity());
    line->go->setLabel("充值");
    line->go->clickHandler = on<MoneyUtil::chongzhi>();
  });
  buy->clickHandler = on<&AwardsView::purchase>(this);
  parts->setSelectedIndex(0);
  parts->selectHandler = on<&AwardsView::refresh>(this);
  whileShown(EventControl::returnfuliawarddata, on<&AwardsView::refresh>(this));
}

void AwardsView::describe() {
  caption->setText(ErrorUtil::get(kind_.texts));
  words->setText(ErrorUtil::get(kind_.texts + ".text"));
  time->setText(clock());
}

void AwardsView::say(Value& row, const Value& needed, int left) const {
  row.set("title", ErrorUtil::get(kind_.texts + ".line", needed));
  const bool later = row["state"].i() == Awards::wait;
  row.set("text", later && left > 0 ? ErrorUtil::get(kind_.texts + ".left", left) : "");
}

bool AwardsView::isForSale() const {
  const std::vector<int>& states = Awards::getAwardData(activity());
  return kind_.price && !states.empty() && !states[0];
}
std::string AwardsView::clock() const {
  return isForSale()
             ? ErrorUtil::get(kind_.texts + ".price", Awards::getAwardObj(activity())[kind_.price].i())
             : "";
}

void AwardsView::refresh() {
  describe();
  buy->setVisible(isForSale());

  const int other = 1 - part();
  parts->setVisible(Awards::parts(activity()) > 1);
  first->setVisible(other == 0 && Awards::canTakeOf(activity(), other));
  second->setVisible(other == 1 && Awards::canTakeOf(activity(), other));
  prizes->setArray(best());

  Value all = rows();
  for (Value row : all) {
    say(row);
    if (kind_.recharge && row["state"].i() == Awards::wait) row.set("state", int(Awards::go));
  }
  lines->setArray(all);
}

// What is paid is what was asked for, whatever the settings say by then.
void AwardsView::purchase() {
  const int price = Awards::getAwardObj(activity())[kind_.price].i();
  Purse::spend(MoneyUtil::Yuanbao, price, ErrorUtil::get(kind_.texts + ".buy", price),
               on([id = activity()] { SendEvent(EventControl::sendlvlaward, id, 0, 0); }));
}
