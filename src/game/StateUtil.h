#pragma once
#include <string>
#include <vector>

#include "base/Int64.h"
#include "data/table/Definitions.h"

// States (buffs) of actors.
namespace StateUtil {

enum Id {
  SHIHUA = 1,   // petrified
  YUNXUAN = 2,  // stunned
  HD = 8,
  FANGYU = 9,
  DU = 14,   // poisoned
  HUI = 28,  // the name is grey
  DUOBAO = 29,
  GUAJI = 30,  // the character stays while its player is away
  YING = 35,
  HUO = 40,       // burning
  BINGDONG = 53,  // frozen
  JIANSU = 56,    // walks at half speed
  LieHuo = 108,
  ZHURI = 109,
  VIP_EXPE = 127,  // VIP on trial
  VIP = 151        // shows the VIP rank of the own character; the client adds it
};
inline bool isVip(int id) { return id == VIP_EXPE || (id >= 172 && id <= 180); }

// The effect that a state shows on the body.
inline const std::string& getSource(int id) { return Definitions::getState(id).src; }
inline std::string getEffectId(Int64 target, int id) { return target.toString() + "_" + std::to_string(id); }

}  // namespace StateUtil

// States of the own character, as its icons show them.
namespace UserStateUtil {

inline const std::string& getSName(int id) { return Definitions::getState(id).des; }
inline bool getCancel(int id) { return Definitions::getState(id).cancel; }  // the player can end the state
std::vector<std::string> getDemonsValue(int value);  // values in the tooltip of state 27, the demon slayer

}  // namespace UserStateUtil
