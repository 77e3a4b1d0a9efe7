#include "channel/Bug.h"

#include <ctime>

#include "base/Clock.h"
#include "base/Type.h"
#include "net/RequestUtil.h"
#include "net/ServerConfig.h"

static const Type& type = Type::add("Bug").scripts().method<&Bug::sendBug>("sendBug", "", false);

static Value known(const Value& value) { return value.b() ? value : "none"; }

void Bug::sendBug(const std::string& name, const std::string& text, bool send) {
  if (!send) return;
  const std::time_t seconds = Clock::wall() / 1000;
  std::tm local{};
  localtime_r(&seconds, &local);
  char time[32];
  std::strftime(time, sizeof time, "%Y/%-m/%-d %H:%M:%S", &local);
  RequestUtil::report("servertool/data_list2", {{"account", known(ServerConfig::userID)},
                                                {"time", time},
                                                {"type", name},
                                                {"text", text},
                                                {"oid", known(ServerConfig::pid)},
                                                {"sid", known(ServerConfig::isp)}});
}
