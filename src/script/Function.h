#pragma once
#include <functional>

#include "base/EventBus.h"
#include "base/Handler.h"

// A function as a value of a script: one of the program's, or a method of a script object.
class Function : public Counted {
 public:
  using Code = std::function<Value(const Value& self, const Values& arguments)>;

  explicit Function(Code code) : code_(std::move(code)) {}

  Value call(const Value& self, const Values& arguments) { return code_(self, arguments); }

  // The function as a callback of the program; the same function is the same handler.
  Handler<const Values&> handler() {
    auto call = [self = Ref<Function>(this)](const Values& arguments) { self->call({}, arguments); };
    return handler::ClosureBinding<decltype(call)>{nullptr, {this, this}, call};
  }

 private:
  Code code_;
};
