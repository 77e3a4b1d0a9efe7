#pragma once
#include <array>
#include <vector>

#include "base/EventControl.h"
#include "game/GlobalVar.h"

// What many windows read of how far the own character has come. The server tells it as the character enters,
// and again after a lost connection. Inner power and privilege cards are in the own record.
namespace EventControl {
inline constexpr Event<> shieldData{"shieldData"};      // asks for the inner power anew
inline constexpr Event<> shield_data{"shield_data"};    // it has been told
inline constexpr Event<> S_shenluData{"S_shenluData"};  // asks for the furnace's points
inline constexpr Event<> shenluData{"shenluData"};      // they have changed
inline constexpr Event<int> s_tequandata{
    "s_tequandata"};  // 0 asks for the cards, else takes that one's reward
inline constexpr Event<> updateTeQuanData{"updateTeQuanData"};
inline constexpr Event<> s_vipdata{"s_vipdata"};
inline constexpr Event<> sendVipData{"sendVipData"};
}  // namespace EventControl

namespace Progress {

enum Lamp { xiefu, hunzhu, dunpai, baoshi, huyu, lamps };
inline std::array<int, lamps>& furnace = GlobalVar::fresh(std::array<int, lamps>());  // points, by lamp

struct Card {
  int id = 0;          // 1 to 3
  bool taken = false;  // today's reward
};
inline std::vector<Card>& cards = GlobalVar::fresh<std::vector<Card>>();  // those that are held

struct Vip {
  int recharged = 0;
  bool daily = false;            // today's gift was taken
  std::vector<bool> gifts = {};  // taken, by level - 1
};
inline Vip& vip = GlobalVar::fresh<Vip>();

bool canImproveWings();  // what the next ones take is in the bag

// Some features wait for a day of the server, see the table "zaxiang".
bool isOpen(std::string_view feature);
int isOpenNum(std::string_view feature);  // that day; 0 when it has come

}  // namespace Progress
