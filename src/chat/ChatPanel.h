#pragma once
#include "chat/ChatUtil.h"
#include "ui/Panel.h"

class View;

// Shows a channel in the panel of a window, which is 496 wide:
//   const Ref<ChatPanel> said_ = make<ChatPanel>(*lines);
//   void appeared() override { said_->show(ChatUtil::FAMILY); }
// As long as the panel is on the screen it follows the channel. Whoever reads back is left in peace: it only
// goes to the newest line when that was in view.
class ChatPanel : public Counted {
 public:
  explicit ChatPanel(Panel& panel, bool tellsTime = false);  // when somebody else said it

  void show(int channel);
  int channel() const { return channel_; }
  static bool hasNews(int channel);  // what others said there since any panel showed it

 private:
  struct Row {
    Ref<ChatVO> line;
    Ref<View> view;
    double height;
  };
  void update();
  Row rowFor(const Ref<ChatVO>& line);
  void showSilence();

  const Ref<Panel> panel_;
  const bool tellsTime_;
  int channel_ = -1;
  std::deque<Row> rows_;
  Ref<View> silence_;  // while nobody has said anything
};

// Takes part in what a line can do when it is touched: its links.
Ref<View> chatText(const Ref<ChatVO>& line);
