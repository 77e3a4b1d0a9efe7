#pragma once
#include "base/Geometry.h"

class Node3D;

namespace Place {
// Between a node's own units and those of its parent, by its position, turn and size of now.
Point into(const Node3D& node, Point inParent);
Point outOf(const Node3D& node, Point inNode);

// It is that parent, or lies in it.
bool within(const Node3D* node, const Node3D* parent);
}  // namespace Place
