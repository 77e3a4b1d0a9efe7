#pragma once
#include "game/GlobalVar.h"

// How far the change to a scene is. MapSprite and MapControl lead through it, everybody may ask.
class SceneState {
 public:
  enum Step {
    none,        // nobody plays
    loading,     // its map is on the way
    connecting,  // the map is there; its server is not, or was lost
    ready
  };
  static Step step() { return step_; }
  static void set(Step step) { step_ = step; }

  // The changes are counted. Who waits for something on behalf of one keeps its number: where another has
  // begun meanwhile, it came too late.
  static int change() { return change_; }
  static void begin() { step_ = loading, ++change_; }

  // Nobody looks at the phone: the own character waits, though the scene goes on.
  inline static bool away = false;

 private:
  inline static Step& step_ = GlobalVar::fresh(none);
  inline static int change_ = 0;
};

// Walks, fights and routes wait for it.
inline bool sceneReady() { return SceneState::step() == SceneState::ready && !SceneState::away; }
