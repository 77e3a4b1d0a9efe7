#include "net/SimpleMsg.h"

#include "base/Log.h"

void SimpleMsg::tooShort() {
  if (told_) return;
  told_ = true;
  Log::warn("message too short", TypeId(), body.size());
}
