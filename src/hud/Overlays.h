#pragma once
#include "ui/UIBase3D.h"

// What stands over the scene for a while, below the windows, which neither close nor move it: banners,
// strips, countdowns, prompts. It goes with the scene that it came in.
//   Overlays::show(countdown_, Overlays::countdown);
//   Overlays::close(countdown_);
namespace Overlays {
enum Place {
  banner,     // at the top, in the middle
  countdown,  // above the own character's head
  prompt,     // at the right, with something to tap
  strip       // above the menu
};
// Those in one place stand below each other. What is there already keeps its place.
void show(const Ref<UIBase3D>& what, Place place, bool (*scenes)(int) = nullptr);  // stays in these, too
void close(const Ref<UIBase3D>& what);
bool isShown(const Ref<UIBase3D>& what);

void sceneChange(int scene);  // the own character goes to that one
}  // namespace Overlays
