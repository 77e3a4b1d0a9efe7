#pragma once
#include "chat/ChatUtil.h"
#include "chat/Voice.h"
#include "game/BaseControl.h"

// The talk with the chat's own server, from the entry into the game on, whether a window shows it or not.
class ChatControl : public BaseControl {
 public:
  ChatControl();

  static constexpr int whispers = 2;  // the notice that somebody wants to talk alone
  static constexpr int pause = 1000;  // milliseconds that the server wants between two lines
  inline static int64_t sent = 0;     // when the last one went

 private:
  void init();
  void connected();
  void entered(SimpleMsg& m);
  void lost();
  void forget();
  void tellTeam();
  void say(const ChatObjVO& said);
  void sayNext();
  void sendChat(const ChatObjVO& said);

  void heard(const std::string& words);
  void line(SimpleMsg& m);
  void refused(SimpleMsg& m);
  void add(ChatObjVO& said);
  void shown(SimpleMsg& m);
  void looked(SimpleMsg& m);

  const Ref<Connection> chat_;
  bool away_ = false;              // and the player has read it
  std::deque<ChatObjVO> waiting_;  // for their second, or for the server
  std::deque<ChatObjVO> said_;     // by the player, until somebody has heard it
  Int64 guild_;                    // whose lines are kept
  std::deque<int> asked_;          // the shown items whose descriptions are on their way
};
