#pragma once
#include "data/record/UsData.h"
#include "net/SimpleMsg.h"
#include "people/Guild.h"
#include "people/Team.h"
#include "world/actor/Animal.h"
#include "world/actor/TejieEff.h"

namespace EventControl {                                             // of the own character
inline constexpr Event<int> playerlvlup{"playerlvlup"};              // its former level
inline constexpr Event<bool> playerexpchange{"playerexpchange"};     // whether with a new level
inline constexpr Event<int> player_vip{"player_vip"};                // its new VIP level
inline constexpr Event<int> player_fightstate{"player_fightstate"};  // whom it fights
}  // namespace EventControl

// Whether the rise from that one led to a level, or past it.
inline bool roseTo(int level, int from) { return from < level && own().lvl >= level; }

// A player's character, somebody else's or the own one.
class User : public Animal {
 public:
  explicit User(Ref<UsData> data);
  UsData& usData() const { return static_cast<UsData&>(*data); }

  void LoadBody() override;  // by what it wears

  // What the server tells of a player while it is in view; `type` says what, and which fields follow.
  void infoUpdate(int type, SimpleMsg& m);
  void attover() override;  // stands ready for a while
  void fightUpdate(int type, const std::vector<int>& values) override;
  void setAction(int action, bool again = false) override;
  void goPos(Point cell) override;
  void update(double milliseconds) override;
  void showSign();  // over his head: of the stall that he keeps, or of his camp

 protected:
  void showLights();  // of rings, treasures and lamps

 private:
  void titlesTold(SimpleMsg& m);
  void looksTold(SimpleMsg& m);
  void prestigeTold(SimpleMsg& m);
  void lampsTold(SimpleMsg& m);
  void calmDown();
  void put(MulitBody::Part part, const std::string& model);
  void showWeapon();
  std::vector<int> titles() const override;
  int camp() const;  // 0 outside of battles

  struct Light {
    std::string name;
    Ref<TejieEff> ring;
  };
  std::array<Light, 2> rings_;
  Ref<Effect> treasure_, lamp_, camp_;
  std::string sign_;
  bool ready_ = false;  // has just fought, and stands so
  bool knowsPrestige_ = false;
  int64_t showsLevel_ = 0;  // from when on another rise is shown
};
