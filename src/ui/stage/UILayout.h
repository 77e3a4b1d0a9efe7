#pragma once
#include "base/Geometry.h"

class UIBase3D;

// Places that are parts of the screen, and stay so when it changes its size.
namespace UILayout {
// x at that part of the width and y of the height, moved by the offset. 0 leaves the one or the other alone.
void layout(UIBase3D& component, double percentX = 0, double percentY = 0, Point offset = {});
void dolayout();  // all of them again
}  // namespace UILayout
