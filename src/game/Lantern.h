#pragma once
#include "ui/UIClip.h"

// It flickers while somebody waits. What a window asks for as it comes onto the screen may take its time,
// too: then one flickers beside its cross, until all of it is there. So an empty list is not taken for one
// that holds nothing.
namespace Lantern {
Ref<Clip> lit(double size = 1);
Ref<Counted> of(UIBase3D& comes);  // hold it until the answer; none where no window is
}  // namespace Lantern
