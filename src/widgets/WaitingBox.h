#pragma once
#include "layout/waitingBoxUI.h"
#include "layout/zhenbaotipsUI.h"
#include "ui/Dialog.h"

// Keeps everything from being touched while the player waits for an answer, but never longer than it was
// told.
class WaitingBox : public Dialog {
 public:
  static WaitingBox& Instance();
  WaitingBox();

  void showWaitingBox(int seconds = 10);  // again: so long from now
  void hideWaitingBox() { close(); }

 private:
  const Ref<waitingBoxUI> view_ = make<waitingBoxUI>();
};

// Tells of a treasure for ten seconds, or until it is tapped. The windows close.
class ZhenbaoTipEff : public Dialog {
 public:
  static ZhenbaoTipEff& Instance();
  ZhenbaoTipEff();

  void showZhenbaoTips(const std::string& text);
  void hide() { close(); }

 private:
  const Ref<zhenbaotipsUI> view_ = make<zhenbaotipsUI>();
};
