#include "widgets/AwardsView.h"

#include "data/MoneyUtil.h"
#include "data/text/ErrorUtil.h"
#include "widgets/Purse.h"

AwardsView::AwardsView(Kind kind) : kind_(std::move(kind)) {
  lines->renderHandler = on(this, [this](UIBase3D* cell, int) {
    auto* line = static_cast<awardsLinesUI*>(cell);
    Awards::offer(*line->take, *line, activity());
    if (kind_.sold) {
      line->take->setLabel("购买");
      line->take->clickHandler = on(this, [this, line] {
        const Value row = line->dataSource();
        const int price = row[kind_.sold].i();
        purchase(
            row["id"].i(), price,
            ErrorUtil::get(10039, MoneyUtil::getMoneyStr(price, MoneyUtil::Yuanbao), 1, row["title"].s()));
      });
    }
    line->go->setLabel("充值");
    line->go->clickHandler = on<MoneyUtil::chongzhi>();
  });
  buy->clickHandler = on(this, [this] {
    const int price = Awards::getAwardObj(activity())[kind_.price].i();
    purchase(0, price, ErrorUtil::get(kind_.texts + ".buy", price));
  });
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
    const std::string text = row["text"].s();
    row.set("text", Value::object({{"text", text}, {"visible", !text.empty()}}));
    if (row["state"].i() != Awards::wait) continue;
    if (kind_.recharge) row.set("state", int(Awards::go));
    if (kind_.sold) row.set("state", int(Awards::take));
  }
  lines->setArray(all);
}

// What is paid is what was asked for, whatever is shown by then.
void AwardsView::purchase(int number, int price, const std::string& question) {
  Purse::spend(MoneyUtil::Yuanbao, price, question,
               on([id = activity(), number] { SendEvent(EventControl::sendlvlaward, id, number, 0); }));
}
