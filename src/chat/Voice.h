#pragma once
#include "base/EventControl.h"
#include "base/Int64.h"
#include "chat/ClipStore.h"
#include "format/Flv.h"

class Recorder;

// Who will hear it.
struct VoiceTarget {
  int channel = 0;
  Int64 id = {};          // the partner of a whisper
  std::string name = {};  // his, as the server knows him

  static constexpr auto fields() {
    return fieldsOf<&VoiceTarget::channel, &VoiceTarget::id, &VoiceTarget::name>();
  }
};

namespace EventControl {
inline constexpr Event<int> voiceState{"voiceState"};  // Voice::State
// A clip is in the store. Whoever sends lines sends its content() to the target, whatever is typed and shown
// by then.
inline constexpr Event<VoiceClip, VoiceTarget> voiceClip{"voiceClip"};
}  // namespace EventControl

// Speaking, from the press of a button to the clip in the store. Where the clip goes is settled when the
// finger comes down. VoiceButton.h makes buttons for it.
class Voice : public Counted {
 public:
  enum State {
    idle,
    pressed,  // soon it records, if the player allows it
    recording,
    uploading,  // at most half a minute longer than was spoken; no button works meanwhile
  };

  Voice();
  static Voice& getInstance();  // another one after the return to the login

  bool press(const VoiceTarget& to);  // false: somebody speaks already, or the last clip is on its way
  void leave();                       // the finger slid off, or the app is put away: nothing is sent
  void finish();                      // it was lifted
  State state() const { return state_; }

 private:
  void ask();
  void answered(int attempt, bool allowed);
  void recorded(FlvWriter& file);
  void bring();
  void stored(const std::string& url, bool answered);
  void failed();
  void set(State state);

  State state_ = idle;
  int attempt_ = 0;
  VoiceTarget to_;
  Ref<Recorder> recorder_;
  Bytes said_;  // while the store does not have it
  int milliseconds_ = 0;
  Ref<HttpCall> upload_;
  Ref<Counted> silence_;
};
