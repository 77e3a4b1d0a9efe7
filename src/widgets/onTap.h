#pragma once
#include "ui/List.h"

// A tap on a row does something with it, and chooses nothing.
inline void onTap(List& list, Handler<int> tapped) {
  list.selectEnable = false;
  list.mouseHandler = on([tapped](const PointerEvent& event, int index) {
    if (event.kind == PointerEvent::tap) tapped(index);
  });
}
