#pragma once
#include "data/time/DateUtil.h"
#include "hud/sideInset.h"
#include "quest/Dungeons.h"
#include "ui/UI3D.h"
#include "ui/stage/App.h"
#include "widgets/Countdown.h"

// What stands at the left edge of the frame of play while the own character is in a dungeon. It lives as long
// as that.
class DupTracker : public UI3D {
 protected:
  explicit DupTracker(const Ref<UIBase3D>& view);

  // What most players came for.
  static void light(UIButton& button, bool on);
  // The time that is left, in the label.
  void showTime(UILabel& label, int64_t seconds, Handler<> ended = {});

  const int scene_, dungeon_;
  const Ref<Countdown> time_ = make<Countdown>();

 private:
  void place();
};

// How many beasts and chiefs of a dungeon have been beaten, and of how many.
class Kills : public Counted {
 public:
  Kills(int dungeon, UILabel& text, int chiefs);  // the wording of that line

  void finish();  // all of them

 private:
  void begin(int monsters, int bosses);
  void died(const ThingData& thing);
  void show();

  const Ref<UILabel> text_;
  const int chiefs_;
  FubenDataControl::Targets all_, beaten_;
};
