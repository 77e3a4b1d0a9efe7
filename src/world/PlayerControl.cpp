#include "world/PlayerControl.h"

#include "game/UserData.h"
#include "net/ServerConfig.h"
#include "world/MapControl.h"

PlayerControl::PlayerControl() { onReply(500004, on<&PlayerControl::enteredAgain>(this)); }

// After a lost connection the client has signed in by itself, and the character comes once more.
void PlayerControl::enteredAgain(SimpleMsg& m) {
  PlayerData& own = *UserData::getInstance().data;
  AnUtil::parsePlayerData(own, m.body);
  if (!std::exchange(ServerConfig::serverRest, false)) return;
  SendEvent(EventControl::sceneenter, own.sceneId);
  send(100905);
}
