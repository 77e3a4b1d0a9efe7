#pragma once
#include <array>
#include <vector>

#include "engine/Camera3D.h"

// Walks the scene once a frame and lists what is to be drawn.
class BasicDoTransform3D {
 public:
  // A node to draw, or where a clip begins or ends (no node).
  struct Item {
    Node3D* node;
    int clip;  // of clips(); -1: none
  };
  using List = std::vector<Item>;
  enum { world, interface, passes };

  // The rectangles of clips count in pixels of the target that the list is drawn into.
  void doTransform(const Scene3D& root, const Camera3D& camera, std::array<Point, passes> targets);

  const List& passNodes(int pass) const { return lists_[pass]; }
  const PixelRect& clip(int index) const { return clips_[index]; }

 private:
  void doTransformNodes(const std::vector<Ref<Node3D>>& nodes, int pass);
  void doTransformClipped(Node3D& node, int pass);
  int addClip(const Node3D& node, int pass);

  std::array<List, passes> lists_;
  std::array<int, passes> clip_;  // the innermost one, where the walk is
  std::vector<PixelRect> clips_;
  std::array<Point, passes> targets_;
  const Camera3D* camera_ = nullptr;
};
