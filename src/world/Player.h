#pragma once
#include "world/FightControl.h"
#include "world/PlayerControl.h"
#include "world/SceneExit.h"
#include "world/User.h"

namespace EventControl {
inline constexpr Event<std::vector<Point>> playerstartmove{"playerstartmove"};  // by these cells
inline constexpr Event<> player_cancemove{"player_cancemove"};                  // it is there, or gave up
inline constexpr Event<int> reachNpc{"reachNpc"};  // it stands before that one, and wants to talk
}  // namespace EventControl

// The own character. It goes where the player taps, cell by cell, and tells the server of each.
class Player : public User {
 public:
  Player();

  void playerGo(Point place);                // the player tapped there
  void clickThing(const Ref<Thing>& thing);  // or somebody
  // Goes after somebody until he is no more than so many cells away, turns to him and calls.
  void moveToObject(const Ref<Thing>& target, int range, Handler<> arrived = {});
  // `limit` bounds the search for a way, 0 does not. False when there is none.
  bool moveTo(Point cell, int limit = 0);
  void moveBydir(int dir);  // goes on that way until it is told another one; 0 stops

  // What is still to be walked, without the cell that it walks to.
  const std::vector<Point>& pendingPath() const { return pendingPath_; }
  void cancelAllPath();  // stops on that cell

  void goPosauto(Point cell);     // the server wants it there
  void onEnterScene(Point cell);  // it comes to another scene

  bool stopAction = false;  // stands, whatever the player wants

  void upDateMusic();  // plays that of the part of the scene where it is

  void cancelAttack() { fight_->cancelAttack(); }

  void LoadBody() override;
  void fly(Point cell, bool charge) override;
  void fightUpdate(int type, const std::vector<int>& values) override;
  bool isInView() const override { return true; }

 private:
  void onAttacking(const ThingAttackVO& attack) override;
  void attover() override;
  int getYingZhi(int skill) const override;
  void Died() override;
  void cellChanged() override;
  void needsSteps() override;
  void moveOver() override;
  void footstep();
  void follow();
  void goOn();
  bool leave(const SceneExit& exit);

  const Ref<PlayerControl> control_ = make<PlayerControl>();
  const Ref<FightControl> fight_ = make<FightControl>(*this, *control_);
  std::vector<Point> pendingPath_;
  int moveDir_ = 0;
  int foot_ = 1;                // or 2
  std::optional<Point> tried_;  // the exit where it stands, once it wanted to leave there
  struct Approach {
    Weak<Thing> target;
    int range = 0;
    Handler<> arrived;
    Point cell;  // where the target was when the way was planned
  } approach_;
};
