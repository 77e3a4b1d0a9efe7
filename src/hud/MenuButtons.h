#pragma once
#include "game/Feature.h"
#include "ui/UIButton.h"

// A button of the frame of play that a feature has brought: its caption below it, its red dot, and what a tap
// does. One that is not unlocked yet tells what it takes.
Ref<UIButton> menuButton(const MenuButton& entry, double size);
