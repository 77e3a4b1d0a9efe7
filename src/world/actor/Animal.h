#pragma once
#include "base/EventControl.h"
#include "data/record/AnData.h"
#include "engine/effect/Effect.h"
#include "world/actor/AnimalMove.h"
#include "world/actor/Thing.h"

namespace EventControl {
inline constexpr Event<> playerhpmpchange{"playerhpmpchange"};  // health and the like of the own character
inline constexpr Event<std::string> animalDied{"animalDied"};   // a monster, by its kind
inline constexpr Event<int> tejie_coolcd{"tejie_coolcd"};  // an own ring has helped, and rests: its state
}  // namespace EventControl

// An actor that lives: it looks somewhere, does something, and walks. Monsters, people of the tables and
// stone tablets are plain ones.
class Animal : public Thing {
 public:
  explicit Animal(Ref<AnData> data);
  AnData& anData() const { return static_cast<AnData&>(*data); }
  bool isDied() const { return anData().hp <= 0; }

  // 1 up, then clockwise to 8.
  int dir() const { return dir_; }
  void setDir(int dir);

  // AnConst's. The dead stay dead, whatever they are asked to do; `again` begins it anew.
  int action() const { return action_; }
  virtual void setAction(int action, bool again = false);

  // The server's way of somebody else: cells to go to after those that are left.
  void addWalkSteps(const std::vector<Point>& cells);
  virtual void goPos(Point cell);  // the server's place
  Point walkEnding() const;
  // Thrown back, or charging ahead.
  virtual void fly(Point cell, bool charge);
  AnimalMove animalMove{*this};

  bool stop = false;  // petrified or frozen

  void attack(const ThingAttackVO& attack);  // winds up, strikes, and recovers
  bool isAttack() const { return attacking_; }
  void stopAttack();  // nothing comes of it

  // What fighting changes, as the server tells it: `type` says what, and what the values are.
  virtual void fightUpdate(int type, const std::vector<int>& values);

  void say(const std::string& words);  // over its head, for some seconds

  void updateTask(int state);  // the mark of a quest's state over an NPC, see TaskConfig; -1 none

  virtual void LoadBody();
  bool hoverTest(Point place) const override;
  void update(double milliseconds) override;

  // For AnimalMove.
  using Thing::enterCell;
  void leaveFootprint();
  virtual void needsSteps() {}  // the last step is done: may queue the next
  virtual void moveOver();      // there was none
  bool isOwn() const { return anData().self; }

 protected:
  void onEnterView() override;
  virtual std::string entrance() const;  // the effect with which it first appears, "" for none
  virtual std::vector<int> titles() const { return isDied() ? std::vector<int>() : anData().tilte; }
  virtual void Died();
  virtual void onAttacking(const ThingAttackVO& attack);    // it strikes, or what was thrown arrives
  virtual void attover();                                   // and has recovered
  virtual int getYingZhi(int skill) const { return 1000; }  // milliseconds from the begin until then

 private:
  void fallSilent();
  bool isWorn() const;
  void fight(double milliseconds);
  void healthTold(int left, int lost, int how);
  void mostTold(int health, int mana, int innerPower);  // that it can have
  void wound(int amount, int how, Int64 attacker);

  int dir_ = 0, action_ = 0;
  bool attacking_ = false;
  double attackTime_ = 0;  // milliseconds since the attack began
  int skill_ = 0;          // of it
  int taskState_ = -1;
  bool appeared_ = false;
  Ref<Effect> mark_;
  Int64 attacker_;  // who wounded it last
};
