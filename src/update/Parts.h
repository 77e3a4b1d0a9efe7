#pragma once
#include "platform/Http.h"

// A file that comes in parts. Over a line that breaks every minute a large one never came in one piece: what
// is there of it stays, and the next request goes on behind it.
class Parts {
 public:
  int64_t size() const { return int64_t(bytes_.size()); }
  bool add(const HttpReply& reply);  // true when there is more of it than before
  // Puts the whole file into the reply that brought the last part. False when it came in one piece.
  bool join(HttpReply& reply);

 private:
  Bytes bytes_;
};
