#pragma once
#include <vector>

#include "net/RoleVO.h"

// A character whose player wants it deleted waits for three days, in which it can be restored. The device
// keeps the mark, under the server and the character's id: whoever else stands in that place is never meant.
namespace DeletionMark {

constexpr int seconds = 3 * 24 * 60 * 60;

void set(const RoleVO& role, bool marked);
bool has(const RoleVO& role);
int secondsLeft(const RoleVO& role);  // 0: no mark, or the time is over

// These are all characters on the chosen server: marks of others there are dropped.
void keep(const std::vector<RoleVO>& roles);

}  // namespace DeletionMark
