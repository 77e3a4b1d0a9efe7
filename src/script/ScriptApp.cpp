#include "script/ScriptApp.h"

#include "base/EventControl.h"
#include "base/Log.h"
#include "base/Type.h"
#include "platform/NRTUtils.h"
#include "script/Script.h"
#include "ui/View.h"
#include "update/Signature.h"

namespace {

std::string getScript(const std::string& name) {
  auto file = Signature::read("assets/script/" + name + ".as");
  return file ? std::string(textOf(*file)) : std::string();
}

Value keysOf(const Value& object) {
  Value keys = Value::list();
  for (auto [key, value] : object.items()) keys.push(key);
  return keys;
}

Value function(Function::Code code) { return make<Function>(std::move(code)); }

// The bus, as scripts see it: names and values.
const Type& bus =
    Type::add("EventControl")
        .scripts()
        .member("pushMeagss", {{},
                               {},
                               [](Counted*, const Value* given, size_t count) -> Value {
                                 auto* listener = count > 1 ? given[1].native<Function>() : nullptr;
                                 if (listener)
                                   EventControl::bus.pushMeagss(given[0].text(), listener->handler());
                                 return {};
                               }})
        .member("SendEvent", {{}, {}, [](Counted*, const Value* given, size_t count) -> Value {
                                // A list is spread over the listeners' parameters.
                                Values arguments(given + std::min<size_t>(1, count), given + count);
                                if (count == 2 && given[1].isList())
                                  arguments.assign(given[1].begin(), given[1].end());
                                if (count) EventControl::bus.SendEvent(given[0].text(), std::move(arguments));
                                return {};
                              }});

}  // namespace

void ScriptApp::start() {
  Script::findSource = getScript;
  View::findText = [](std::string_view path) {  // "test/extra.xml" is "game/ui/test/extraUI"
    return getXML("game/ui/" + std::string(path.substr(0, path.rfind('.'))) + "UI");
  };
  std::string source = getScript("ScriptMain");
  if (source.empty()) return;
  Log::log("拥有mainclass");
  Script::init();
  Script::addAPI("trace", function([](const Value&, const Values&) { return Value(); }));
  Script::addAPI("runScript", function([](const Value&, const Values& a) {
                   return a.empty() ? Value() : runScript(a[0].s());
                 }));
  Script::addAPI("getObjectKeys",
                 function([](const Value&, const Values& a) { return a.empty() ? Value() : keysOf(a[0]); }));
  try {
    Script::New(Script::LoadFromString(source)->name);
  } catch (const std::exception& error) {
    Log::warn("start script", error.what());
  }
}

Value ScriptApp::runScript(const std::string& name) {
  std::string source = getScript(name);
  if (source.empty()) return {};
  try {
    return Script::New(Script::LoadFromString(source)->name);
  } catch (const std::exception& error) {
    Log::warn("script", name, error.what());
    return {};
  }
}

std::string ScriptApp::getXML(const std::string& name) {
  return NRTUtils::readString(NRTUtils::appStoOrDirResolvePath("assets/script/xml/" + name + ".xml"))
      .value_or("");
}
