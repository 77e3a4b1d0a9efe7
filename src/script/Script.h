#pragma once
#include <string>
#include <string_view>

#include "base/EventBus.h"
#include "script/DY.h"

class Type;

// The interpreter as the program sees it, and the state that all scripts share. Scripts reach the classes
// that are registered as open to them (base/Type.h), the functions of the global API and each other; nothing
// else.
namespace Script {

inline constexpr const char* globalClassName = "____globalclass";

// The root object is what scripts see as _root.
void init(Value root = {});
void dispose();

void addAPI(const std::string& name, Value value);
Value globalAPI();

// The class of a full name such as "tarn.core.components.Label", or none.
Value getDef(std::string_view name);
void importInto(Value table, const std::string& name);  // under its last part

Ref<GenTree> LoadFromString(std::string_view source);
Ref<DY> New(const std::string& className,
            const Values& arguments = {});  // throws when there is no such class

// Top-level code. Its variables and functions stay for the next run. An error is thrown.
Value eval(const std::string& expression);
Value eval(const std::string& expression,
           const Values& args);  // which the text reads as args[0], args[1] ...
Value execute(const std::string& statements);
Value execute(const std::string& statements, const Values& args);
Value declare(const std::string& source, const std::string& className = globalClassName);
Value decode(const std::string& literal);
std::string encode(const Value& value);

Value getFunc(const std::string& method);  // of the global class
Value getStaticFunc(const std::string& className, const std::string& member);

// Gives the verified source of a class that nobody loaded yet, or "". Set by whoever can read files.
inline std::function<std::string(const std::string& className)> findSource = [](const std::string&) {
  return "";
};

}  // namespace Script
