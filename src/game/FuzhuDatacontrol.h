#pragma once
#include <initializer_list>
#include <utility>

#include "base/EventControl.h"

namespace EventControl {
inline constexpr Event<> setfuzhudata{"setfuzhudata"};  // they are known, or others now
}

// How the own character looks after itself, what it picks up, and what its player sees and hears: numbers
// that the server keeps for each character. Ordinarily 1 is yes and 0 is no.
namespace FuzhuDatacontrol {

enum Index {
  autoHp,  // drinks below so many percent of its health
  HpValue,
  autoMp,
  MpValue,
  autoback,  // is somewhere else on the map below so many percent
  autobackHp,
  autoShift,  // looks after itself, each class in its own way, see HookRules
  autoSkill,
  MianShift,       // a second tap strikes another player
  SKILLmuit,       // uses what hits many
  pickMoney,       // picks up; the next ones are items by their types
  pickLevel = 15,  // equipment from that level on
  music,
  PingMuZhenDong,  // the screen shakes
  autoZhenBaoSkill,
  autoBuyDrug,
  soundOpen,
  IsUserItem = 22,  // uses some new things without a question
  RecordTeam,       // plays voices by itself
  RecordWorld,
  RecordNearby,
  RecordFAMILY,
  XiaoGuoIndex,  // hides other players; the next ones hide others, see FuzhuDatacontrol.cpp
  count = 36
};

int get(int index);                                           // 0 beyond their end
void set(std::initializer_list<std::pair<int, int>> values);  // and the server keeps them

}  // namespace FuzhuDatacontrol
