#pragma once
#include "base/EventControl.h"
#include "data/record/SkillVO.h"
#include "shop/Shop.h"

struct PropsVO;

namespace EventControl {
inline constexpr Event<int> upgrade_skilllevel{
    "upgrade_skilllevel"};                                   // asks for the next level of that skill
inline constexpr Event<> skill_raised{"skill_raised"};       // the server did it
inline constexpr Event<int> skill_learned{"skill_learned"};  // that one is new
}  // namespace EventControl

int64_t ownGold();  // bound or not: both together are more than an int holds

// What the next level of a skill takes. From the last one it breaks through to its advanced form.
struct NextLevel {
  static constexpr int last = 7;

  explicit NextLevel(const SkillVO& skill);

  int skill = 0, level = 0;  // what it becomes; level 0: there is nothing more
  std::string desc;
  int item = 0, cost = 0;  // so many of these; item 0: gold
  int needed = 0;          // the character's own level
  bool open = true;        // it can be had by now

  int64_t owned() const;  // of what it costs
  bool ready() const;     // all of that is there
  bool mature() const;    // but for the price
};

// How a skill becomes known: by its book, which lies in the bag, or which the mall sells.
struct Study {
  explicit Study(const SkillVO& skill);  // nothing, once it is known

  PropsVO* book = nullptr;
  std::optional<ShopVo> good;
  int needed = 0;  // the character's own level

  bool mature() const;  // but for the price
  bool ready() const;
};
