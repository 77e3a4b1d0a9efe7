#pragma once
#include <array>
#include <vector>

#include "base/EventControl.h"
#include "game/GlobalVar.h"
#include "game/Told.h"

// What many windows read of how far the own character has come. The server tells it as the character enters,
// and again after a lost connection. Inner power and privilege cards are in the own record.
namespace EventControl {
inline constexpr Event<> shieldData{"shieldData"};                // asks for the inner power anew
inline constexpr Event<> shield_data{"shield_data"};              // it has been told
inline constexpr Event<int> s_shieldState{"s_shieldState"};       // asks how the shield is; 0
inline constexpr Event<> S_shenluData{"S_shenluData"};            // asks for the furnace's points
inline constexpr Event<int, int> shenlusuipian{"shenlusuipian"};  // so many more, for that lamp
inline constexpr Event<> shenluData{"shenluData"};                // they have changed
inline constexpr Event<int> s_tequandata{
    "s_tequandata"};  // 0 asks for the cards, else takes that one's reward
inline constexpr Event<> updateTeQuanData{"updateTeQuanData"};
inline constexpr Event<> s_vipdata{"s_vipdata"};
inline constexpr Event<> sendVipData{"sendVipData"};
inline constexpr Event<> S_ZiYuanZhaoHuiData{"S_ZiYuanZhaoHuiData"};  // asks for what was missed
inline constexpr Event<int, int> S_ZiYuanZhaoHui{
    "S_ZiYuanZhaoHui"};  // buys that back, for gold (1) or what is bound (2)
inline constexpr Event<> ziyuanzhaohuiUpdate{"ziyuanzhaohuiUpdate"};  // other things were missed
// There is more or less of the spirit power for the forge now.
inline constexpr Event<> updataZhuling{"updataZhuling"};
}  // namespace EventControl

namespace Progress {

enum Lamp { xiefu, hunzhu, dunpai, baoshi, huyu, lamps };
inline std::array<int, lamps>& furnace = GlobalVar::fresh(std::array<int, lamps>());  // points, by lamp

struct Card {
  int id = 0;                       // 1 to 3
  enum { over = -1, open, taken };  // it is held no longer; today's reward waits, or was taken
  int reward = over;
};
inline Told<std::vector<Card>>& cards =  // those that were ever bought
    GlobalVar::fresh(Told<std::vector<Card>>(EventControl::updateTeQuanData, Telling::today));
std::string nameOf(const Value& card);  // a row of "vip_month", which need not tell it

struct Vip {
  int recharged = 0;
  bool daily = false;            // today's gift was taken
  std::vector<bool> gifts = {};  // taken, by level - 1
};
inline Told<Vip>& vip = GlobalVar::fresh(Told<Vip>(EventControl::sendVipData, Telling::today));
int paidRank();  // the own VIP rank, without what is lent

// Of what can be done every day, what the character let go by; it can be bought back, see the table "back".
struct Missed {
  int id = 0, times = 0, quest = 0;
};
inline std::vector<Missed>& missed = GlobalVar::fresh<std::vector<Missed>>();

inline int& shield = GlobalVar::fresh(-1);  // 0 off; -1 not told yet

// Some features wait for a day of the server, see the table "zaxiang".
bool isOpen(std::string_view feature);
int isOpenNum(std::string_view feature);  // that day; 0 when it has come

}  // namespace Progress
