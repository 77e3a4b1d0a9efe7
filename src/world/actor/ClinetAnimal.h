#pragma once
#include "world/actor/Animal.h"

// Somebody whom only this client knows, and who follows the own character.
class ClinetAnimal : public Animal {
 public:
  explicit ClinetAnimal(Ref<AnData> data) : Animal(std::move(data)) {}
  void update(double milliseconds) override;

  int index = 0;  // his place among those who follow

 private:
  std::string entrance() const override { return "yidaoguang"; }
  void onTargetMoved(const Animal& leader);
  Point leaderCell_{-1, -1};
};
