#pragma once
#include <string>

#include "base/Int64.h"
#include "base/Value.h"

struct PlayerData;
struct AutoRouteVO;

// What the rules of this floor ask of the running game, which hands itself in at its start. As it stands
// here nobody plays: the own character is a blank record, the server has told nothing, and what is asked for
// does not happen.
class RunningGame {
 public:
  struct Siege {
    Int64 gonghuiID;         // the guild that holds the royal city, zero for none
    int64_t applyTimer = 0;  // when it was last applied for, in seconds since 1970
  };

  virtual ~RunningGame() = default;

  virtual PlayerData& player();
  virtual bool isFirstPayed() { return false; }            // something was bought once
  virtual Value getOpenFunction(int group) { return {}; }  // a block of settings that the server sent
  virtual Siege siege() { return {}; }
  virtual bool disablePay() { return false; }

  virtual void Alert(const std::string& text) {}  // a floating notice
  // A window that takes one is told what it is about, and that control of it is tapped for the player.
  virtual void Open(std::string_view window, int tab = 0, const Value& about = {},
                    std::string_view control = {}) {}
  virtual void showMoney(int missing) {}  // offers to buy ingots
  virtual void Fly(const AutoRouteVO& target, int mode, bool isNeedJiHuoTeJie) {}

  static RunningGame& get();
  static void set(RunningGame* game);  // null: nobody plays
};
