#pragma once
#include "game/BaseControl.h"

namespace EventControl {
inline constexpr Event<int> sceneenter{"sceneenter"};  // a scene's map is there, now its server is wanted
inline constexpr Event<> sceneready{"sceneready"};     // it is connected, and will tell who is there
inline constexpr Event<> removeserveralert{"removeserveralert"};  // so nobody waits for a server any more
inline constexpr Event<> connectchat{"connectchat"};              // the chat's server is wanted again
}  // namespace EventControl

// Each scene has a server of its own. Whenever the own character comes to a scene this one connects it, and
// finishes the change.
class MapControl : public BaseControl {
 public:
  MapControl();

 private:
  void sceneLineChange(int scene);
  void sceneChanged();
  void lost();

  int change_ = 0;  // whose scene's server is wanted, see SceneState
};
