#pragma once
#include "base/Geometry.h"

class Node3D;

// Places between a node's own units and those of its parent, by its position, turn and size of now.
namespace Place {
Point into(const Node3D& node, Point inParent);
Point outOf(const Node3D& node, Point inNode);
}  // namespace Place
