#pragma once
#include "world/PlayerControl.h"
#include "world/SceneExit.h"
#include "world/User.h"

namespace EventControl {
inline constexpr Event<std::vector<Point>> playerstartmove{"playerstartmove"};  // by these cells
inline constexpr Event<> player_cancemove{"player_cancemove"};                  // it is there, or gave up
}  // namespace EventControl

// The own character. It goes where the player taps, cell by cell, and tells the server of each.
class Player : public User {
 public:
  Player();

  void playerGo(Point place);         // the player tapped there
  void clickThing(Ref<Thing> thing);  // or somebody
  // `limit` bounds the search for a way, 0 does not. False when there is none.
  bool moveTo(Point cell, int limit = 0);
  void moveBydir(int dir);  // a cell at a time, for the joystick

  // What is still to be walked, without the cell that it walks to.
  const std::vector<Point>& pendingPath() const { return pendingPath_; }
  void cancelAllPath();  // stops on that cell

  void goPosauto(Point cell);     // the server wants it there
  void onEnterScene(Point cell);  // it comes to another scene

  bool stopAction = false;  // stands, whatever the player wants

  void LoadBody() override;
  bool isInView() const override { return true; }

 private:
  void cellChanged() override;
  void needsSteps() override;
  void moveOver() override;
  bool leave(const SceneExit& exit);

  const Ref<PlayerControl> control_ = make<PlayerControl>();
  std::vector<Point> pendingPath_;
};
