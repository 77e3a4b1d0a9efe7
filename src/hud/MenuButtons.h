#pragma once
#include "game/Feature.h"
#include "ui/UIButton.h"

// A button of the frame of play that a feature has brought: its caption below it, its red dot, and what a tap
// does. It opens its window where the red dot leads.
Ref<UIButton> menuButton(const MenuButton& entry, double size);

// It is unlocked, its window exists, and its feature has something to show.
bool isThere(const MenuButton& entry);

// The button of that name, to point at; the menu's own while it is folded into the menu.
UIBase3D* shownButton(const std::string& name);
