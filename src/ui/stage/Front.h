#pragma once

// Whether the app is in front. In the background it lives on with a few frames a second, which nobody sees.
namespace Front {
void set(bool active);  // App::ACTIVE tells everybody
int frameRate();        // frames a second
}  // namespace Front
