#include "net/LocalValueUtil.h"

#include "base/Log.h"
#include "format/Json.h"
#include "net/ServerConfig.h"
#include "platform/NRTUtils.h"
#include "platform/Secrets.h"

namespace {
// Beside the folders of the versions: an update of the app keeps it.
std::string file() { return NRTUtils::storageRoot() + "values.json"; }

Value& values() {
  static Value all;
  static std::string from;
  if (from != file()) {
    from = file();
    auto json = readJson(NRTUtils::readString(from).value_or("{}"));
    all = json && json->isObject() ? *json : Value::object();
  }
  return all;
}
}  // namespace

Value LocalValueUtil::getValue(const std::string& key) {
  if (key == token) return Secrets::get(key).empty() ? Value() : Value(Secrets::get(key));
  return values()[key];
}

void LocalValueUtil::setValue(const std::string& key, const Value& value) {
  if (key == token) return Secrets::set(key, value.s());
  if (value.none())
    values().erase(key);
  else
    values().set(key, value);
  if (!NRTUtils::writeString(file(), writeJson(values()))) Log::warn("device values not written");
}

std::string LocalValueUtil::own(const std::string& key) { return key + ServerConfig::userID; }

void LocalValueUtil::clean() {
  for (const char* key : {loginType, account, token}) setValue(key, {});
}
