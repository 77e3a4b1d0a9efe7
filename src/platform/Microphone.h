#pragma once
#include <memory>

#include "base/Bytes.h"
#include "base/Handler.h"

// What the player says, as frames of MP3: 22,050 Hz, one channel, 4 kB a second. It records from start() to
// stop() or its own end.
class Microphone : public Counted {
 public:
  Microphone();
  ~Microphone() override;

  Handler<ByteView> frame;

  bool start();  // false when there is none
  void stop();   // the last frames come before it returns

  // Devices on which the player decides ask him here, and tell his answer once. Unset: nobody needs to be
  // asked.
  static inline Handler<Handler<bool>> permission;

 private:
  struct Recording;
  void poll();
  void encode(bool last);

  std::unique_ptr<Recording> recording_;
};
