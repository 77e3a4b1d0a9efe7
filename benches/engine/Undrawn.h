#pragma once
#include <cstdlib>

#include "platform/Window.h"

// A window on a driver that draws nothing: what is left is the caller's time. On Debian 13 this driver
// crashes when a drawing context ends, so the window is never destroyed, and nor may be what draws on it.
inline Ref<Window> undrawnWindow(int width, int height) {
  setenv("GALLIUM_NOOP", "1", 1);
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  return *new Ref(make<Window>("", width, height, true));
}
