#pragma once
#include <string>
#include <vector>

// The second word filter: a tree of words in the table "chatmg". A run of English letters is one step in the
// tree, any other character is one by itself; blanks between them count for nothing.
namespace TextShield {

std::string RecoverShieldText(std::string_view text);  // "*" for each character of a word
bool checkHasShield(std::string_view text);
std::vector<std::vector<size_t>> checkText(std::u32string_view text);  // which characters each word takes

}  // namespace TextShield
