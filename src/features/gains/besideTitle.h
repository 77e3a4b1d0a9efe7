#pragma once
#include "ui/stage/App.h"

// The middle of a free place at an open window, where all else is read or tapped: above it, or beside its title
// when it is as high as the screen. What stands at an edge has no title, and leaves the same place free.
inline Point besideTitle(bool right = false) {
  constexpr double inside = 175, cross = 39, above = 45, below = 50, usual = 1340;
  double from = (StageObj::stageWidth() - usual) / 2, wide = usual, top = 35;
  for (const Ref<Dialog>& window : App::dialog->dialogArr)
    if (window->isRead() && !window->getComp("ground"))
      from = window->x(), wide = window->width(), top = window->y();
  return {right ? from + wide - inside - cross : from + inside, top > 2 * above ? top - above : top + below};
}
