#include "base/Handler.h"

#include "base/Log.h"

void handler::failed(const Box* closure, const void* code) {
  Log::failed(closure ? typeid(*closure) : *static_cast<const std::type_info*>(code));
}
