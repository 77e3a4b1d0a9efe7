#pragma once
#include <map>
#include <string>
#include <string_view>

#include "base/Value.h"

// What tables say by a formula instead of row by row.
//
//   "shield": {"1..30": {"max_exp": "=50*n", "max_blood": ["=60*n", "=90*n"]}}
//   "data_base": {"[1..12]": {"level": "=min(78+2*n, 100)", "name": {"$each": ["一转", "二转"]}}}
//
// A member "1..30" stands for thirty, "[1..12]" makes a list of its object. Inside, `i` is the member's own
// number and `n` counts from 1; "k=1..5" calls it `k` as well, for ranges inside ranges, and "10..90/10" is
// every tenth. A text that begins with "=" is what it comes to: + - * / ^, comparisons (1 or 0), round(x) or
// round(x, 10) to tens, floor, ceil, min, max, if(x, then, else), and pick(n, a, b, c): the n-th. "$each"
// does that for anything; the last one stays for all that follow.
//
// Outside ranges nothing is reckoned.
using Names = std::map<std::string, double, std::less<>>;
Value reckoned(const Value& source, const Names& names = {});
