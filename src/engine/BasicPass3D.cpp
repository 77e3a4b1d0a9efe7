#include "engine/BasicPass3D.h"

#include "engine/Instance3D.h"

void BasicPass3D::pass(Instance3D& instance, const BasicDoTransform3D& transform, int list) {
  std::optional<PixelRect> scissor;
  instance.setScissor(scissor);
  for (const auto& [node, clip] : transform.passNodes(list)) {
    if (node) {
      draw(*node);
      continue;
    }
    std::optional<PixelRect> next;
    if (clip >= 0) next = transform.clip(clip);
    if (next == scissor) continue;
    quads.flush();
    scissor = next;
    instance.setScissor(scissor);
  }
  quads.flush();
  instance.setScissor({});
}
