#pragma once
#include "base/Value.h"

// What the windows about activities have in common.
namespace Schedule {

// It belongs to this server at all: chiefs come in the first days only.
bool isListed(const Value& activity);
bool isOldEnough(const Value& activity);    // the own character
std::string days(const Value& activity);    // 周一、三、五
std::string begins(const Value& activity);  // 20:00
inline constexpr const char* window = "meirihuodong";

}  // namespace Schedule
