#pragma once
#include "ui/UIBase3D.h"

// What a window asks for as it comes onto the screen may take its time: then a lantern flickers beside its
// cross, until all of it is there. So an empty list is not taken for one that holds nothing.
namespace Lantern {
Ref<Counted> of(UIBase3D& comes);  // hold it until the answer; none where no window is
}  // namespace Lantern
