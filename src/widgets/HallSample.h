#pragma once
#include <algorithm>

#include "game/Feature.h"
#include "game/UIopenManager.h"
#include "ui/gallery/Gallery.h"

// A hall in the gallery, or one of its pages, on a server that has it.
inline void sampleHall(const std::string& hall) {
  UIopenManager::Open({.type = hall, .action = MenuParams::OPEN});
  Gallery::expect([=] { return !Feature::entries(hall).empty(); });
}
inline void samplePage(const std::string& hall, int id) {
  UIopenManager::Open({.type = hall, .index = id, .action = MenuParams::OPEN});
  Gallery::expect([=] {
    return std::ranges::any_of(Feature::entries(hall), [=](const Entry& entry) { return entry.id == id; });
  });
}
