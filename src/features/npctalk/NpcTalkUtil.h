#pragma once

// What somebody of the world offers when the own character comes to talk.
namespace NpcTalkUtil {

enum Type {
  TypeTask = 0,
  TypeChargeDart = 11,    // carts start there
  TypeTianXiaDiYi = 501,  // statues of the first of each class, up to 503
};

void checkNpc(int npcid);

}  // namespace NpcTalkUtil
