#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/Int64.h"
#include "base/Value.h"
#include "data/AnData.h"
#include "data/EquipVO.h"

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
inline bool& isIntoFuBen = fresh(false);   // a dungeon with the lean frame of play
inline bool& isOpenModule = fresh(false);  // a window hides the sides of that frame
inline bool& isJingJian = fresh(false);    // the player asked for the lean frame
inline bool isInTruck = false;  // a quest is followed by itself: scene changes do not stop the fight
inline bool selfClick = false;  // the player opened the upper right buttons
inline int& mainTask =
    fresh(1'000'000'000);           // the quest of the main line that is tracked; as now: it is done
inline int& isLvl = fresh(0);       // the own level as last told, to notice a rise
inline int& autoback = fresh(0);    // the item that returns home by itself: 0 210200010, 1 210200011
inline bool& caiji = fresh(false);  // something is being gathered: no skills meanwhile
inline bool& isMai = fresh(true);   // potions may be offered for sale

// What the player wants to see
inline bool& otherBody = fresh(true);
inline bool isFimely = true;  // players of the own guild
inline bool& isShowMosters = fresh(true);
inline bool& isShowPets = fresh(true);
inline bool& isCheng = fresh(true);  // titles
inline bool& isShowChibang = fresh(true);
inline bool& isShowSkill = fresh(true);
inline bool& isShowScene = fresh(true);
inline bool& isTejie = fresh(true);     // titles and rings over every head
inline bool& isDouLi = fresh(false);    // renown over other players
inline bool& thingSpvis = fresh(true);  // actors at all
inline bool& isSeteff = fresh(false);   // effects of the scene show their names and can be dragged
inline constexpr int showRange = 10, disposeRange = 14;  // in cells: who is shown, and who is forgotten

// Items
inline int& arrhunpart = fresh(1);                    // the place for a soul stone that is chosen, from 1
inline Value& EquptPartArr = fresh<Value>();          // how far each part of the body is enhanced
inline Value& arrTejie = fresh<Value>();              // {id, lvl} of the hero road's suit
inline int& exp_ci = fresh(0);                        // experience orbs used today
inline bool& exp_First = fresh(true);                 // the server has yet to tell that number
inline std::string& isBuyCId = fresh<std::string>();  // bought to be used as soon as it is there
inline Value& zhenbaoCool = fresh<Value>();
inline int& jianCDcool = fresh(0);       // milliseconds that the rings take off each treasure skill
inline int& isZhenbao = fresh(0);        // a treasure waits for the bag's list
inline bool& isBaozhang = fresh(false);  // something new among the treasures
inline bool isCloseTeJieTips = false;

// Escorts
inline Ref<DartData>& playerDart = fresh<Ref<DartData>>();  // the own cart; null: none
inline constexpr int DartTaskId = 710000001, HangHuiDartTaskId = 710000002;
inline int& typeDart = fresh(0);
inline int& timeDart = fresh(0);    // server's second until which the cart cannot be hurried again
inline int& yabianTime = fresh(0);  // server's second of the start
inline int& isBaoxian = fresh(0);
inline std::string& DartJIEQU = fresh<std::string>();  // who robbed the own cart
inline Value& HangDartJIEQU = fresh<Value>();          // of the guild's: {dataname, failname}
inline int& isYabiaoExp = fresh(0);
inline bool isJiebiao = false;

// Features
struct Prayers {
  int moneyNum = 0, expNum = 0;
};
inline Prayers PRAYOBJ;
inline Value isCangyan;  // the siege of the royal city: {state, timer}
inline Value& kuafucangyanObj = fresh<Value>();
inline bool& iscangyanjiangli = fresh(false);
inline bool isOpenw = false;
inline int openSeverDay = 0;  // days since the server opened
inline std::vector<int>& bossTixing = fresh<std::vector<int>>();
inline bool& BossXian = fresh(false);  // the list of bosses opens on BossId
inline int& BossId = fresh(0);
inline Value& diaoxiangArr = fresh<Value>();
inline Value& tongguan = fresh<Value>();
inline std::vector<int>& ZiziRuviZiAward = fresh<std::vector<int>>();  // 0, 1 to be had, 2 taken
inline std::vector<int>& ZiziRuviZiNum = fresh<std::vector<int>>();
inline Value& JiangshiAll = fresh<Value>();
inline int& Jiangshishibai = fresh(0);
inline bool zhenyingMiddle = false;
inline bool& shenweiBoss = fresh(false);
inline int& shouweiBoss = fresh(0);  // nobody may aim at it
inline int& Hangjieshu = fresh(0);
inline Value dupHang, dupHangShowWei;
inline bool& isAti = fresh(false);
inline bool &HhchatCreat = fresh(false), &PrivatechatCreate = fresh(false), &isHangChat = fresh(false);
inline bool Rubang = false;
inline bool &hongbao = fresh(false), &hongbaoget = fresh(false);
inline bool &chuanghui = fresh(false), &ishanghui = fresh(false);
inline bool &isZudui = fresh(false), &isZuduitishi = fresh(false);
inline bool &isXunhuan = fresh(false), &isRenwu = fresh(false), &isXiuWei = fresh(false);
inline int& wakuang = fresh(0);
inline bool& isYong = fresh(false);
inline Value& zuoShangArr = fresh<Value>();
inline bool isNew = true;
inline Int64& jisha = fresh<Int64>();  // who killed the own character last
inline bool firstQuickIn = false;      // the channel was started once in this run

inline constexpr int MinVipLvl = 4;                                               // privileges begin above it
inline constexpr int PLATFORM_GEN = 88, PLATFORM_SELF = 35, PLATFORM_QUICK = 89;  // channels
inline constexpr int KuaFu3V3ID = 30600, KuaFuDouZhanID = 30601;                  // scenes

// Blocks of settings that the server sends, and entries in them.
enum Lua {
  LUA_FULIDATING_DATA = 1000,
  LUA_FACEID_SEVEN = 1002,
  LUA_FACEID_SIGNED = 1003,
  LUA_FACEID_ONLINE = 1004,
  LUA_FACEID_OFFLINE = 1005,
  LUA_FACEID_LEVEL = 1006,
  LUA_FACEID_SHOUCHONG = 1007,
  LUA_FACEID_JINRISHOUCHONG = 1008,
  LUA_FACEID_WEEK = 1009,
  LUA_WEIDUAN = 1011,
  LUA_WANZHENGBAO = 1013,
  LUA_WECHAT = 1014,
  LUA_FULI_TTFL = 1015,
  LUA_INITYOUSHANGBTNDATA = 1111,
  LUA_KAIFUOPEND = 2000,
  LUA_TEHUIOPEND = 2001,
  LUA_BOSSOPEND,
  LUA_LEVELOPEND,
  LUA_QIANGHUAOPEND,
  LUA_SHENYIOPEND,
  LUA_BAOSHIOPEND,
  LUA_HUNZHUOPEND,
  LUA_YANCHENGOPEND,
  LUA_FULI_TZJH = 2016,
  LUA_FACEID_LIANCHONG_HAOLI = 2022,
  LUA_KAIFUFULI = 2100,
  LUA_FACEID_GIVERMB = 2101,
  LUA_FACEID_GIVETJHL = 2102,
  LUA_GONGNENGTISHIOPEN = 2222,
  LUA_SEVENSIGNDATA = 2900,
  LUA_HEFUDATA = 3000,
  LUA_NPC = 4000,
  LUA_GONGNENGYUGAO = 9001,
  LUA_MONEYDAYAWARDSTATE = 9002,
  LUA_ZADAN = 9101,
  LUA_LEICHONG = 10007,
  LUA_SEVENSIGN = 10013,
  LUA_ZiziRuviZi = 20000,
  LUA_ZiziRuviZiAward = 20001
};
inline constexpr int LUA_ACTIVITY[] = {8000, 8100, 9999, 29999, 10999};

// Flags that servers fight for: 500600410 to 500600459.
bool isKuaFuQiZhi(std::string_view cid);

// The attributes that a treasure gives at its enhancement; none when the tables have no such row.
const Value& returnZhenBaoObj(const EquipVO& vo);

}  // namespace GlobalVar
