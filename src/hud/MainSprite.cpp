#include "hud/MainSprite.h"

#include "base/Type.h"
#include "data/table/Tables.h"
#include "game/UIopenManager.h"
#include "item/ZhenBao.h"

// For scripts.
static void openChat() { UIopenManager::Open({.type = "mobileChat"}); }
static std::vector<int> zhenbaoSkill() {
  std::vector<int> all;
  for (const Value& levels : Definitions::getGemCompose()["shuxing"])
    if (const int skill = levels[0]["skill_id"].i()) all.push_back(skill);
  return all;
}
static const Type& type =
    Type::add("MainSprite")
        .scripts()
        .members<&openChat, &zhenbaoSkill, &ZhenBao::isZhenbaoId, &ZhenBao::isZhenbaoSkillId,
                 &ZhenBao::isZhenBaoJin, &ZhenBao::isZhenBaoZhuanJin>();
