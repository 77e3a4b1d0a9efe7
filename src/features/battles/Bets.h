#pragma once
#include <optional>
#include <vector>

#include "base/EventControl.h"
#include "base/Value.h"

// What the own character has bet on beasts, as the server told it.
namespace Bets {

inline constexpr int scene = 35000;
inline constexpr size_t most = 2;  // in a bout

struct Bet {
  int monster = 0, tier = 0;
};
struct Bout {
  std::vector<Bet> arr;
  int64_t time = 0;  // the server's second since which one may bet
};
std::optional<Bout>& bout();  // none: it has not told yet

const Value& row();        // of the table "battle"
const Value& fighters();   // there
int indexOf(int monster);  // among them; -1: it is none of them
int stake(int tier);
int consolation(int tier);     // what a stake on a loser leaves
int64_t pays(const Bet& bet);  // if it wins; 0: it is not known
int64_t until();               // the server's second
bool open();                   // one may bet
const Bet* on(int monster);    // the own bet on that one; null: none

}  // namespace Bets

inline constexpr Event<> s_jiangShi_qingqiu{"s_jiangShi_qingqiu"};              // how does it stand?
inline constexpr Event<> S_jiangShi_xiazhu_fanhui{"S_jiangShi_xiazhu_fanhui"};  // that has changed
inline constexpr Event<int, int> S_jiangShi_xiazhu{"S_jiangShi_xiazhu"};  // on whom, and how much: 0 to 2
