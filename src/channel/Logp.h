#pragma once
#include "channel/ExternalAPI.h"
#include "platform/OS.h"

// Lines in the phone's own log, where the makers of channels look for them. Never a token or a password.
namespace Logp {
inline void e(const std::string& tag, const std::string& body) {
  if (OS::isPhone()) ExternalAPI::call(ExternalAPI::deviceLog, Value::object({{"tag", tag}, {"body", body}}));
}
inline void we(const std::string& body) { e("=-=", body); }
}  // namespace Logp
