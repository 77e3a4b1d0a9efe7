#pragma once
#include "ui/UIBase3D.h"

// Shows a component when all its pictures are there, instead of piece by piece; after half a second with
// those that it has.
void showWhole(UIBase3D& component);
