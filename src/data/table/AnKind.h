#pragma once
#include "data/table/TableKey.h"

// Kinds of actors: their type in the upper bits, a number below.
namespace AnKind {

enum Kind {
  NPC = 17,
  PET,
  USER,  // another player
  MOUNTS,
  MONSTER,
  PLAYER,  // the own character
  C_USER,
  C_MONSTER,  // C_: known to this client only
  C_PET,
  PRODUCE,  // to be gathered
  TOOL,     // an item on the ground
  FAC_FLAG,
  DART,      // an escort's cart
  HUOQIANG,  // a wall of fire
  EFFECT = 129,
  SIGN,    // a gate with the name of the place
  ANQUAN,  // the mark of a safe zone
  EXIT = 145,
  SHIBEI = 148  // a stone tablet
};
inline int getType(int kind) { return kind >> 4; }

// `boss` of a monster's record.
enum Boss {
  B_SUPER = 1,
  B_ELITE,
  B_ELITE_EX,
  B_FBBOSS,
  B_BLUESHOUHU = 8,
  B_REDSHOUHU,
  B_SHOUHU,
  B_KUILEI,
  B_CangYan,
  B_KuangGong = 999
};
bool isBoss(const TableKey& cid);
bool isBoss3(const TableKey& cid);  // puppets and miners have no health bar
bool isBoss14(const TableKey& cid);
bool isKanggong(const TableKey& cid);
bool isKuaFuQiZhi(std::string_view cid);  // flags that servers fight for: 500600410 to 500600459

// A statue of the scene that the own character is in.
bool isDiaoxiang(const TableKey& cid);

// The name of an NPC with this function is drawn into its picture.
inline bool notName(int type) { return type == 376; }

}  // namespace AnKind
