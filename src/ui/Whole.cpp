#include "ui/Whole.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Loop.h"
#include "ui/UIImage.h"

namespace {
constexpr int longest = 500;  // milliseconds

// Asks every picture, so that all of them are on their way at once.
bool ready(const Node3D& node) {
  if (!node.visible()) return true;
  auto image = dynamic_cast<const UIImage*>(&node);
  bool all = !image || image->ready();
  for (const Ref<Node3D>& child : node.children()) all &= ready(*child);
  return all;
}

struct Late {
  Weak<UIBase3D> component;
  int64_t until;
};
std::vector<Late> late;

void look() {
  std::erase_if(late, [](const Late& its) {
    UIBase3D* component = its.component.get();
    if (!component) return true;
    component->awaited = component->scene() && Clock::now() < its.until && !ready(*component);
    return !component->awaited;
  });
  if (late.empty()) Loop::timer.clearTimer(on<look>());
}
}  // namespace

void showWhole(UIBase3D& component) {
  component.awaited = !ready(component);
  if (!component.awaited) return;
  late.push_back({&component, Clock::now() + longest});
  Loop::timer.doFrameLoop(1, on<look>());
}
