#pragma once
#include "base/Result.h"
#include "platform/Http.h"
#include "platform/Sound.h"

// Plays a clip from the store; the game is silent meanwhile.
//   player_->complete = on<&ChatText::ended>(this);
//   player_->play(clip.url);
class StreamPlayer : public Counted {
 public:
  ~StreamPlayer() override;

  Handler<bool> complete;  // once: after the last time, or false when it cannot be had

  void play(const std::string& url, int loop = 1, double volume = 1);  // 0: until close(); volume: 0 to 1
  void playByteArray(Bytes file, int loop = 1, double volume = 1);     // one that is here, as it was recorded
  void close();

  // Plays what nobody tapped, up to a minute of it. Four are heard at once, the next one is passed over.
  static void hear(const std::string& url);

 private:
  void begin(int loop, double volume);
  void loaded(HttpReply& reply);
  void decode(Result<Bytes> file);
  void start(const Ref<FileSoundChannel>& clip);
  void end(bool heard = true);

  Ref<FileSoundChannel> clip_;
  int longest_ = 300;  // seconds
  Ref<HttpCall> call_;
  Ref<Counted> silence_;
};
