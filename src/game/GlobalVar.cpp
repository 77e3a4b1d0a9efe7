#include "game/GlobalVar.h"

#include <algorithm>

#include "data/table/Tables.h"

void GlobalVar::dispose() {
  for (auto& reset : resets) reset();
}

const Value& GlobalVar::returnZhenBaoObj(const EquipVO& vo) {
  int type = Definitions::getGemCompose()["zhenbao"][vo.cid]["type"].i();
  const Value& rows = Definitions::getGemCompose()["shuxing"][type];
  int level = std::clamp<int>(vo.reglvl(), 1, std::max<int>(1, rows.size()));
  return rows[level - 1];
}
