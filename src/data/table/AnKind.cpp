#include "data/table/AnKind.h"

#include "base/Type.h"
#include "data/RunningGame.h"
#include "data/record/PlayerData.h"
#include "data/table/Tables.h"

static int bossOf(const TableKey& cid) { return Definitions::getRobot(cid).boss; }

bool AnKind::isBoss(const TableKey& cid) { return bossOf(cid) != 0 && bossOf(cid) <= B_CangYan; }
bool AnKind::isBoss3(const TableKey& cid) { return bossOf(cid) == B_KUILEI || bossOf(cid) == B_KuangGong; }
bool AnKind::isBoss14(const TableKey& cid) { return bossOf(cid) == 14; }
bool AnKind::isKanggong(const TableKey& cid) { return bossOf(cid) == B_KuangGong; }

bool AnKind::isKuaFuQiZhi(std::string_view cid) {
  if (cid.size() < 7 || cid.substr(0, cid.size() - 2) != "5006004") return false;
  int flag = Value(cid.substr(cid.size() - 2)).i();
  return flag >= 10 && flag <= 59;
}

bool AnKind::isDiaoxiang(const TableKey& cid) {
  const Value& statues = Definitions::getBRMEN(RunningGame::get().player().sceneId);
  auto is = [&](const Value& id) {
    return !id.none() && std::string_view(TableKey(id)) == std::string_view(cid);
  };
  if (is(statues["flag_id"])) return true;
  for (const Value& id : statues["hw_id"])
    if (is(id)) return true;
  return false;
}

// For scripts.
template <int kind>
static constexpr int number = kind;
static const Type& type = Type::add("AnKind")
                              .scripts()
                              .setting("NPC", number<AnKind::NPC>)
                              .setting("PET", number<AnKind::PET>)
                              .setting("USER", number<AnKind::USER>)
                              .setting("MONSTER", number<AnKind::MONSTER>)
                              .setting("PLAYER", number<AnKind::PLAYER>)
                              .setting("C_MONSTER", number<AnKind::C_MONSTER>)
                              .setting("C_PET", number<AnKind::C_PET>)
                              .setting("PRODUCE", number<AnKind::PRODUCE>)
                              .setting("TOOL", number<AnKind::TOOL>)
                              .setting("DART", number<AnKind::DART>)
                              .setting("EFFECT", number<AnKind::EFFECT>)
                              .setting("EXIT", number<AnKind::EXIT>)
                              .setting("SHIBEI", number<AnKind::SHIBEI>)
                              .members<&AnKind::getType, &AnKind::isBoss, &AnKind::isBoss3, &AnKind::isBoss14,
                                       &AnKind::isKanggong, &AnKind::isKuaFuQiZhi, &AnKind::isDiaoxiang>();
