#pragma once
#include "base/EventControl.h"

// What only scripts hear needs no event of its own: tellScripts("fubenAnimalNumChange", isChief).
template <class... Told>
void tellScripts(std::string_view name, const Told&... told) {
  SendEvent(Event<Told...>(name, {}), told...);
}
