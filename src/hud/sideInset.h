#pragma once
#include "game/UserData.h"

// How far the frame of play keeps from the sides of the screen: round corners and a notch may be there.
inline double sideInset() { return isLongScreen() ? longScreemOffset() : 0; }
