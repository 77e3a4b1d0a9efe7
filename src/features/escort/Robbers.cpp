#include "game/Feature.h"
#include "layout/npc_jiebiaoUI.h"
#include "widgets/introduce.h"

namespace {

class NpcJieBiaoView : public npc_jiebiaoUI {
  void setDataSource(const Value& talk) override { introduce(*this, talk["npcid"]); }
};

constexpr int chief = 401;
const Feature feature = Feature().page<NpcJieBiaoView>("renwu", {chief});

}  // namespace
