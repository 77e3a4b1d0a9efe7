#include "world/PlayerControl.h"

#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "net/ServerConfig.h"
#include "net/WorldMsg.h"
#include "world/MapControl.h"
#include "world/MapSprite.h"

PlayerControl::PlayerControl() {
  onReply(500004, on<&PlayerControl::enteredAgain>(this));
  onMessage(500101, on<&PlayerControl::walked>(this));
  onReply(500102, on<&PlayerControl::sceneChanged>(this));
}

void PlayerControl::playerGO(const std::vector<Point>& path) {
  constexpr int runs = 2;
  con->Send(PlayerGoCmd(UserData::getInstance().data->spd, runs, path));
}

void PlayerControl::sceneChange(int scene) {
  if (GlobalVar::sceneReady) send(100102, scene);
}

// After a lost connection the client has signed in by itself, and the character comes once more.
void PlayerControl::enteredAgain(SimpleMsg& m) {
  PlayerData& own = *UserData::getInstance().data;
  AnUtil::parsePlayerData(own, m.body);
  if (!std::exchange(ServerConfig::serverRest, false)) return;
  SendEvent(EventControl::sceneenter, own.sceneId);
  send(100905);
}

void PlayerControl::walked(SimpleMsg& m) {
  if (m.ok()) return;
  int scene = m.readInt(), x = m.readShort(), y = m.readShort();
  if (m.whole()) place(scene, {double(x), double(y)});
}

void PlayerControl::sceneChanged(SimpleMsg& m) {
  SceneChangeMsg to(m);
  if (m.whole()) place(to.sceneId, {double(to.posX), double(to.posY)});
}

void PlayerControl::place(int scene, Point cell) {
  if (scene == UserData::getInstance().data->sceneId) return ThingSprite::current->player->goPosauto(cell);
  ThingSprite::current->player->cancelAllPath();
  UserData::getInstance().currPoint = cell;
  MapSprite::current->sceneChange(scene);
}
