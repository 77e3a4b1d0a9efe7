#pragma once
#include <string>

#include "base/Bitmap.h"

// How far the start has come, and what went wrong on the way, for a publisher who wants to know where players
// are stuck. Nothing leaves the device unless `send` is said; the service answers nothing.
namespace Bug {
void sendBug(const std::string& name, const std::string& text = {}, bool send = false);
void sendBmd(const std::string& name, const Bitmap& picture, bool send = false);
}  // namespace Bug
