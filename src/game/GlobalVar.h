#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Int64.h"
#include "base/Value.h"
#include "data/record/AnData.h"
#include "data/record/EquipVO.h"

class BasicEngine3D;

// State that several features share: one writes it, others read it at any time and cope with its start value.
// What belongs to one feature alone stays with that feature.
//
// What fresh() made is put back to its start at every return to the login screen. The rest keeps its last
// value until it is written again.
namespace GlobalVar {

inline std::vector<std::function<void()>> resets;
void dispose();  // the return to the login screen

template <class T>
T& fresh(T start = {}) {
  T* state = new T(start);
  resets.push_back([state, start] { *state = start; });
  return *state;
}

inline BasicEngine3D* engine = nullptr;
inline Value& severObj = fresh<Value>();  // the chosen entry of the server list

// The scene and the mode of play
inline bool& isKuaFu = fresh(false);       // it is shared by several servers
inline bool isDifferentiateTeam = false;   // it is the 3 against 3: the own team is told apart
inline bool& isOpenModule = fresh(false);  // a window hides the sides of that frame
inline bool& isJingJian = fresh(false);    // the player asked for the lean frame
inline int& mainTask = fresh(0);           // the quest of the main line that is tracked; 0: not told yet
inline bool& caiji = fresh(false);         // something is being gathered: no skills meanwhile

// What the player wants to see
inline bool& otherBody = fresh(true);
inline bool isFimely = true;  // players of the own guild
inline bool& isShowMosters = fresh(true);
inline bool& isShowPets = fresh(true);
inline bool& isCheng = fresh(true);  // titles
inline bool& isShowChibang = fresh(true);
inline bool& isShowSkill = fresh(true);
inline bool& isShowScene = fresh(true);
inline bool& isTejie = fresh(true);  // titles and rings over every head

inline std::string& shouweiBoss = fresh<std::string>();  // nobody may aim at that kind
inline int& BossId = fresh(0);  // the window of the chiefs shows him next; 0: anybody

inline constexpr int MinVipLvl = 4;                               // privileges begin above it
inline constexpr int KuaFu3V3ID = 30600, KuaFuDouZhanID = 30601;  // scenes

// The attributes that a treasure gives at its enhancement; none when the tables have no such row.
const Value& returnZhenBaoObj(const EquipVO& vo);

}  // namespace GlobalVar
