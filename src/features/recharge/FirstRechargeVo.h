#pragma once
#include <vector>

// Awards for recharging: 0 not yet earned, 1 to be claimed, 2 claimed.
struct FirstRechargeVo {
  inline static std::vector<int> StateArr;    // the first recharge ever
  inline static std::vector<int> S_stateArr;  // today's tiers, and at the end what was recharged today

  static bool isArrLeng() { return S_stateArr.empty(); }
  static bool OverAward() { return !isArrLeng() && firstIn(0) < 0 && firstIn(1) < 0; }  // all are claimed
  static int isAward() { return firstIn(1); }               // the first tier to be claimed, -1 none
  static int isJinri() { return std::max(firstIn(0), 0); }  // the next tier to be earned

 private:
  static int firstIn(int state) {
    for (size_t i = 0; i + 1 < S_stateArr.size(); ++i)
      if (S_stateArr[i] == state) return int(i);
    return -1;
  }
};
