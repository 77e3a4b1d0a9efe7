#include "hud/MainSprite.h"

#include "base/Type.h"
#include "game/UIopenManager.h"
#include "item/ZhenBao.h"

// For scripts.
static void openChat() { UIopenManager::Open({.type = "mobileChat"}); }
static const Type& type = Type::add("MainSprite")
                              .scripts()
                              .members<&openChat, &ZhenBao::isZhenbaoId, &ZhenBao::isZhenbaoSkillId,
                                       &ZhenBao::isZhenBaoJin, &ZhenBao::isZhenBaoZhuanJin>();
