#pragma once
#include "data/time/NextActivity.h"

// What the windows about activities have in common.
namespace Schedule {

// It belongs to this server at all: chiefs come in the first days only.
bool isListed(const Value& activity);
bool isOldEnough(const Value& activity);                 // the own character
bool isPaid(const Value& activity);                      // it runs, but he has had his prize of it
bool calls(const Value& activity);                       // he is old enough, and it has something for him
DateUtil::ActivityState stateOf(const Value& activity);  // for him
std::string days(const Value& activity);                 // 周一、三、五
std::string begins(const Value& activity);               // 20:00
inline constexpr const char* window = "meirihuodong";

}  // namespace Schedule
