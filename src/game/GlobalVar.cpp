#include "game/GlobalVar.h"

#include <algorithm>

#include "base/Text.h"
#include "data/Tables.h"

void GlobalVar::dispose() {
  for (auto& reset : resets) reset();
}

bool GlobalVar::isKuaFuQiZhi(std::string_view cid) {
  if (cid.size() < 7 || cid.substr(0, cid.size() - 2) != "5006004") return false;
  int flag = int(toNumber(std::string(cid.substr(cid.size() - 2))));
  return flag >= 10 && flag <= 59;
}

const Value& GlobalVar::returnZhenBaoObj(const EquipVO& vo) {
  int type = Definitions::getGemCompose()["zhenbao"][vo.cid]["type"].i();
  const Value& rows = Definitions::getGemCompose()["shuxing"][type];
  int level = std::min<int>(vo.reglvl(), rows.size());
  return rows[level <= 0 ? 0 : type <= 1 ? 4 : 19];
}
