#pragma once
#include <string>

// Pages of the platform's own open in the browser. The setting "platform_pages" says where they are; a
// channel without them tells the player so.
void openPlatformPage(const std::string& path);
