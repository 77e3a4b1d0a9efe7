#pragma once
#include <algorithm>
#include <array>
#include <cstdlib>

#include "base/Int64.h"
#include "data/record/DragVO.h"
#include "data/table/Definitions.h"

// Small records between messages, controllers and windows.

// A state of an actor.
struct StateVO {
  Int64 targetId;
  int id = 0;
  double value = 0, value1 = 0, value2 = 0;
  int leftTime = 0;    // when it was told,
  double setTime = 0;  // at this time of the local clock
  bool isDraw = false;
  std::string cid;
};

// A change of what the own character holds.
struct ItemUpdateVO {
  enum Type { add, remove } type;
  int tsType = 0;  // why
  int changenum = 0;
  int seq = 0;     // which slot, see SequenceUtil
  Ref<DragVO> vo;  // what was added
};

struct HotkeyVO {
  int index = 0;
  int id = 0;  // a skill or an item, 0 clears the key
};

// Something for sale.
struct ShopVo {
  int id = 0, type = 0;  // where it is sold
  int money = 0, MoneyType = 0;
  int conts = 0;  // how many to buy
  int cnt = 0;    // how many may still be bought, -1 any number
  int npcid = 0, npcType = 0;
  int time = 0, iconId = 0;
  bool is_visible = true, isWingUpLvl = false;
  std::string name;
  std::vector<std::string> lianjie_name, lianjie_target;  // links to where it can be had

  int cid() const { return cid_; }
  void setCid(int cid) {
    cid_ = cid;
    if (const ItemRow& item = Definitions::getItem(cid)) name = item.name;
  }

 private:
  int cid_ = 0;
};

// A place in a ranking.
struct PaihangVo {
  // What is compared, by the server's numbers. Trials, festivals and the war of servers have lists for a
  // while.
  enum Type {
    level = 1,
    trialPower,
    power,
    wings,
    medal,
    trialStrongest,
    shield,
    donated,
    renown,
    recharged,
    festivalGems,
    festivalSouls,
    warLevel
  };
  int type = 0, index = 0;
  Int64 id;
  std::string name, familyName;
  int faction = 0, value = 0, vip = 0;
  int hlvl = 0, nhlvl = 0, blvl = 0, nblvl = 0;
};

// The guild that holds a city, and its officers; a zero id is an empty post.
struct GuoZhanSBKVO {
  std::string gonghuiName, huizhangName;
  Int64 gonghuiID, huizhangID, fuhuizhang1ID, fuhuizhang2ID, zhanglao1ID, zhanglao2ID;
  std::array<Int64, 5> getIdArr() const {
    return {huizhangID, fuhuizhang1ID, fuhuizhang2ID, zhanglao1ID, zhanglao2ID};
  }
};

// An attribute that has grown: 0 to 4 are ranges, attacks before defences.
struct PlayerProVo {
  int proType = 0, proMin = 0, proMax = 0;
  std::string toString() const {
    std::string least = std::to_string(std::abs(proMin));
    return proType < 5 ? least + "-" + std::to_string(std::abs(proMax)) : least;
  }
};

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
