#include "game/GlobalVar.h"

#include <algorithm>

#include "data/table/Tables.h"

void GlobalVar::dispose() {
  for (auto& reset : resets) reset();
}

const Value& GlobalVar::returnZhenBaoObj(const EquipVO& vo) {
  int type = Definitions::getGemCompose()["zhenbao"][vo.cid]["type"].i();
  const Value& rows = Definitions::getGemCompose()["shuxing"][type];
  int level = std::min<int>(vo.reglvl(), rows.size());
  return rows[level <= 0 ? 0 : type <= 1 ? 4 : 19];
}
