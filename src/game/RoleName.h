#pragma once
#include <string>

// Names for players who would rather not think of one.
namespace RoleName {

int random(int count);               // from 0 to below the count
std::string getRandomName(int sex);  // 1 a man's, else a woman's; "" when no word of it may be used

}  // namespace RoleName
