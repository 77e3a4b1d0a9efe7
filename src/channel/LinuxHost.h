#pragma once
#include "channel/ExternalAPI.h"

// The native side on Linux: the device's own answers, and in place of a sold app's channel one for
// developers. Its account is `devChannel` in the configuration, an object like {"UID": "player", "Token":
// "secret"}.
class LinuxHost : public NativeHost {
 public:
  void sendMessageToPlatform(int cmd, int cmdid, const Value& body) override;

  // What the channel's own screens would let the player do.
  void signIn(const Value& account);
  void signOut();
  void switchTo(const Value& account);

  bool pays = false;  // every payment fails unless a test says otherwise

 private:
  void channel(int function);
  void notify(int id, int state, const Value& data = {});

  int notices_ = 0;  // the command that wants to hear of the channel
};
