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

  // The function as a callback of the program. It gets of the arguments what a Value can hold.
  template <class... Args>
  void answer(Handler<Args...>& handler) {
    handler = on([self = Ref<Function>(this)](Args... args) {
      Values given;
      (add(given, args), ...);
      self->call({}, given);
    });
  }
  // As a listener; the same function is the same handler.
  Handler<const Values&> handler() {
    auto call = [self = Ref<Function>(this)](const Values& arguments) { self->call({}, arguments); };
    return handler::ClosureBinding<decltype(call)>{nullptr, {this, this}, call};
  }

 private:
  template <class T>
  static void add(Values& values, const T& argument) {
    if constexpr (std::is_pointer_v<T>)
      values.push_back(Ref<Counted>(argument));
    else if constexpr (Convertible<T>)
      values.push_back(toValue(argument));
  }

  Code code_;
};
