#pragma once
#include "base/Geometry.h"
#include "data/record/ThingAttackVO.h"
#include "game/BaseControl.h"

namespace EventControl {
inline constexpr Event<int> player_fuhuo{"player_fuhuo"};   // it shall live again: 0 in town, 1 where it lies
inline constexpr Event<> player_revived{"player_revived"};  // it does
}  // namespace EventControl

// Keeps the own character true to the server.
class PlayerControl : public BaseControl {
 public:
  PlayerControl();

  void playerGO(const std::vector<Point>& path);   // it walks there; the server only answers when it may not
  void sceneChange(int scene);                     // it stands in the exit to that one
  void sceneChangeMofang(int door);                // or in that door of a maze
  bool leaving() const { return leaving_; }        // until the server has answered
  void playerAttack(const ThingAttackVO& attack);  // it begins to strike
  void playerAttacking(const ThingAttackVO& attack);  // it has

 private:
  void enteredAgain(SimpleMsg& m);
  void comeAnew();
  void placed(SimpleMsg& m);
  void attacked(SimpleMsg& m);
  void sceneChanged(SimpleMsg& m);
  void leave(int request, int where);
  void stays(int why);
  void revive(int way);
  void place(int scene, Point cell);
  void sendAttack(int id, const ThingAttackVO& attack);

  bool leaving_ = false;
  bool strikes_ = true;  // the server has let him begin his last blow
};
