#pragma once
#include <string>
#include <vector>

#include "engine/GameObject3D.h"
#include "engine/effect/ParticleNode.h"

class AssetLoader;

// A set of particle systems that plays in one place. It takes itself off the scene when the last one is over.
// Made by EffectUtil::getEffect().
class Effect : public GameObject3D {
 public:
  Effect(const Value& names, bool remove);

  void update(double time) override;
  void dispose() override {}  // whoever took it off may show it again

 private:
  // When one of the systems plays, and how it moves.
  struct ParticleEffect {
    Ref<ParticleNode> particle;
    enum { waiting, started, running, finished } state = waiting;
    double sTimer;                     // when the delay began, then when the system started
    double delay, liftTime;            // milliseconds; a time of 0 is endless
    Vector3 posVelocity, rotVelocity;  // for every frame
    Vector3 startPos, startRotation;

    void updata(double time);
  };
  void arrived(AssetLoader& loader);
  void passedOver(AssetLoader& loader);
  void create();

  Value names_;
  bool remove_;
  bool created_ = false;
  std::vector<std::string> awaited_;       // files of systems
  std::vector<ParticleEffect> particles_;  // drawn in this order
};
