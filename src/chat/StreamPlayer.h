#pragma once
#include "platform/Http.h"

// Plays a clip from the store; the game is silent meanwhile.
//   player_->complete = on<&ChatText::ended>(this);
//   player_->play(clip.url);
class StreamPlayer : public Counted {
 public:
  ~StreamPlayer() override;

  Handler<bool> complete;  // once: after the last time, or false when it cannot be had

  void play(const std::string& url, int loop = 1);  // 0: until close()
  void close();

  // Plays what nobody tapped, up to a minute of it. Four are heard at once, the next one is passed over.
  static void hear(const std::string& url);

 private:
  void loaded(HttpReply& reply);
  void start(const std::string& key);
  void watch();
  void end(bool heard = true);

  std::string key_;  // of its sound
  int loop_ = 1, counter_ = 0;
  int longest_ = 300;  // seconds
  Ref<HttpCall> call_;
  Ref<Counted> silence_;
};
