#pragma once
#include <string>

// Pictures that words can hold, for moods. Every text and every input shows them: there, each is a character
// of its own. To others they travel as codes, from "/00" on.
namespace ChatFaceUtil {

constexpr int count = 30;

std::string face(int number);  // the character

std::string shown(std::string_view text);  // what somebody wrote, with faces for their codes
std::string coded(std::string_view text);  // for others

}  // namespace ChatFaceUtil
