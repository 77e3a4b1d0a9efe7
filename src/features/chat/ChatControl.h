#pragma once
#include "chat/ChatUtil.h"
#include "chat/Voice.h"
#include "game/BaseControl.h"

// The talk with the chat's own server, from the entry into the game on, whether a window shows it or not.
class ChatControl : public BaseControl {
 public:
  ChatControl();

  static constexpr int whispers = 2;  // the notice that somebody wants to talk alone

 private:
  void init();
  void connected();
  void entered(SimpleMsg& m);
  void lost();
  void tellTeam();
  void sendChat(const ChatObjVO& said);
  void sendClip(const VoiceClip& clip, const VoiceTarget& to);

  void line(SimpleMsg& m);
  void refused(SimpleMsg& m);
  void shown(SimpleMsg& m);
  void looked(SimpleMsg& m);

  const Ref<Connection> chat_;
  int64_t sent_ = -10'000;
  std::vector<ChatObjVO> clips_;  // that were spoken while the server was away
  Int64 guild_;                   // whose lines are kept
  std::deque<int> asked_;         // the shown items whose descriptions are on their way
};
