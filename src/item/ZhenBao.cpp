#include "item/ZhenBao.h"

#include <algorithm>

#include "data/table/Tables.h"
#include "game/GlobalVar.h"
#include "game/UserData.h"

int& ZhenBao::heroClass = GlobalVar::fresh(0);

static int firstSkill() {
  int first = 0;
  for (const Value& rows : Definitions::getGemCompose()["shuxing"])
    if (int skill = rows[0]["skill_id"].i(); skill && (!first || skill < first)) first = skill;
  return first;
}

std::vector<int> ZhenBao::isZhenbaoId() {
  std::vector<int> all;
  for (auto [cid, row] : Definitions::getGemCompose()["zhenbao"].items()) all.push_back(Value(cid).i());
  std::ranges::sort(all);
  return all;
}

int ZhenBao::isZhenbao(int skill) {
  const Value& tables = Definitions::getGemCompose();
  for (int treasure : isZhenbaoId())
    for (const Value& row : tables["shuxing"][tables["zhenbao"][treasure]["type"].i()])
      if (skill > 0 && row["skill_id"].i() == skill) return treasure;
  return 0;
}

bool ZhenBao::isZhenbaoSkillId(int skill) {
  return skill && std::ranges::any_of(Definitions::getGemCompose()["shuxing"],
                                      [=](const Value& rows) { return rows[0]["skill_id"].i() == skill; });
}

int ZhenBao::isZhenBaoJin(int skill) {
  if (!heroClass || !skill || skill != firstSkill()) return skill;
  auto [least, most] = std::minmax({UserData::getInstance().data->faction, heroClass});
  return 462'000'000 + least * 10 + most;
}
int ZhenBao::isZhenBaoZhuanJin(int skill) {
  int first = firstSkill();
  return first && isHejiSkill(skill) ? first : skill;
}
