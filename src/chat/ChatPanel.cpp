#include "chat/ChatPanel.h"

#include "layout/saidByMeUI.h"
#include "layout/saidUI.h"
#include "layout/toldUI.h"

namespace {
constexpr double gap = 14;

std::string faceOf(const ChatObjVO& said) {
  constexpr const char* callings[] = {"warrior", "mage", "taoist"};
  int calling = said.faction >= 1 && said.faction <= 3 ? said.faction - 1 : 0;
  return std::string("png.comp.face-") + callings[calling] + (said.sex == 1 ? "-male" : "-female");
}
}  // namespace

Ref<View> chatText(const Ref<ChatVO>& line) {
  auto follow = [&](UILabel& label) {
    label.linkHandler = on([line](const std::string& link) { ChatUtil::follow(link, *line); });
  };
  const ChatObjVO& said = line->data;
  if (said.id.isZero()) {
    auto told = make<toldUI>();
    told->text->setText(line->msgHead + " " + line->msg);
    follow(*told->text);
    return told;
  }
  auto show = [&](auto& view) {
    view.face->setSkin(faceOf(said));
    view.text->setText(line->msg);
    // A clip is heard by a tap anywhere on its bubble.
    if (auto* bubble = dynamic_cast<UIBase3D*>(view.text->parent()); bubble && said.clip)
      bubble->clickHandler = on([line] { ChatUtil::follow("voice", *line); });
    else
      follow(*view.text);
  };
  if (said.own()) {
    auto mine = make<saidByMeUI>();
    show(*mine);
    return mine;
  }
  auto his = make<saidUI>();
  his->who->setText(line->msgHead);
  follow(*his->who);
  show(*his);
  return his;
}

ChatPanel::ChatPanel(Panel& panel) : panel_(&panel) {
  pushMeagss(EventControl::MobileZhuKongChat, on(this, [this] {
               if (panel_->scene() && channel_ >= 0) update();
             }));
}

void ChatPanel::show(int channel) {
  if (channel != channel_) {
    rows_.clear();
    panel_->removeAllChild();
  }
  channel_ = channel;
  update();
  panel_->scrollTo(0, 1e6);
}

ChatPanel::Row ChatPanel::rowFor(const Ref<ChatVO>& line) {
  Ref<View> view = chatText(line);
  panel_->addChild(view);
  return {line, view, view->height()};
}

void ChatPanel::update() {
  const ChatUtil::Lines& lines = ChatUtil::lines(channel_);
  ScrollBar& bar = *panel_->vScrollBar();
  panel_->scrollTo(0, bar.value());  // it knows its length now
  bool atEnd = bar.value() >= bar.max() - gap;
  double gone = 0;
  while (!rows_.empty() && (lines.empty() || lines.front()->number > rows_.front().line->number)) {
    gone += rows_.front().height + gap;
    panel_->removeChild(rows_.front().view);
    rows_.pop_front();
  }
  int last = rows_.empty() ? 0 : rows_.back().line->number;
  for (const Ref<ChatVO>& line : lines)
    if (line->number > last) rows_.push_back(rowFor(line));
  double y = 0;
  for (const Row& row : rows_) {
    row.view->setY(y);
    y += row.height + gap;
  }
  panel_->refresh();
  panel_->scrollTo(0, atEnd ? y : bar.value() - gone);
}
