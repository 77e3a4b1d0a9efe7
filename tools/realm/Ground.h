#pragma once
#include "base/Geometry.h"

// Where one can stand in a scene, by its map's source. Where there is none, everywhere.
namespace Ground {
bool free(int scene, Point cell);
// And nothing upright stands before it, so that it is seen.
bool open(int scene, Point cell);
Point nearest(int scene, Point cell);  // a free cell; the same when it is
// Where one comes out who went from one scene to the other: beside the exit that leads back, or its keeper.
Point entry(int from, int to);
}  // namespace Ground
