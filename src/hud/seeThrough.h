#pragma once
#include "ui/UIBase3D.h"

// At the edge of a map the own character stands behind the frame of play. What hides him there lets him
// through its pictures, as long as no finger is on it; what is written on it can still be read. Each child of
// such a part does so by itself.
void seeThrough(UIBase3D& part);
