#pragma once
#include <algorithm>

#include "game/Feature.h"
#include "game/UIopenManager.h"
#include "ui/gallery/Gallery.h"

// A page of a hall in the gallery, on a server that has it.
inline void samplePage(const std::string& hall, int id) {
  UIopenManager::Open({.type = hall, .index = id, .action = MenuParams::OPEN});
  Gallery::expect([=] {
    return std::ranges::any_of(Feature::entries(hall), [=](const Entry& entry) { return entry.id == id; });
  });
}
