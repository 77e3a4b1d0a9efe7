#pragma once
#include <vector>

#include "base/Geometry.h"
#include "data/record/PlayerData.h"
#include "net/SimpleCmd.h"
#include "net/SimpleMsg.h"

// The messages that a full scene is made of. Each is read in one go; one that ends too soon, or speaks of
// something that the tables do not know, has no record:
//   if (UserMoveMsg msg(m); msg.data) scene.add(msg.data);

struct UserMoveMsg {  // 800001: another player comes into view
  explicit UserMoveMsg(SimpleMsg& m);
  Ref<UsData> data;
};

struct PetMoveMsg {  // 800002: a pet or a hero companion comes into view
  explicit PetMoveMsg(SimpleMsg& m);
  Ref<PetData> data;
};

struct MonsterMoveMsg {  // 800003: a monster comes into view; no record either when it is dead already
  explicit MonsterMoveMsg(SimpleMsg& m);
  Ref<AnData> anData;
};

struct ProduceMoveMsg {  // 801199: something to be gathered comes into view
  explicit ProduceMoveMsg(SimpleMsg& m);
  Ref<ThingData> proData;
};

struct ThingMoveMsg {  // 800005: an actor moves
  explicit ThingMoveMsg(SimpleMsg& m);
  Int64 id;
  int spd = 0;
  int sendTime = 0;            // of players: 1 walks, 2 runs
  std::vector<Point> pathArr;  // cells, in the order of the way; empty when the message makes no sense
};

Ref<UsData> readMember(SimpleMsg& m);  // 800206: somebody joins the team

struct GroupAllInfoMsg {  // 800201: the team, its leader first
  explicit GroupAllInfoMsg(SimpleMsg& m);
  std::vector<Ref<UsData>> list;
};

struct SceneChangeMsg {  // 500102
  explicit SceneChangeMsg(SimpleMsg& m);
  int sceneId = 0, posX = 0, posY = 0;  // 0 when it was refused
};

// 100101: the own character goes on
SimpleCmd PlayerGoCmd(int spd, int sendTime, const std::vector<Point>& pathArr);

// 400001: says to the chat server who is there
SimpleCmd ChatEnterGameCmd(const PlayerData& own);
