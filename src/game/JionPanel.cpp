#include "game/JionPanel.h"

#include "format/Json.h"
#include "game/Feature.h"

namespace {
constexpr int today = GlobalVar::LUA_FACEID_JINRISHOUCHONG;

std::map<int, Value>& blocks = GlobalVar::fresh<std::map<int, Value>>();

class BlockControl : public BaseControl {
 public:
  BlockControl() {
    onMessage(500639, on<&BlockControl::came>(this));  // a refusal is nothing to read
    pushMeagss(EventControl::sendawardgiftdata, on(this, [this](int group) { send(100639, group, 0, 0); }));
    for (int group : Feature::blocks()) send(100639, group, 0, 0);
  }

 private:
  void came(SimpleMsg& m) {
    if (!m.ok()) return;
    int group = m.readInt();
    Result<Value> block = readJson(m.readStr());
    if (!block || !group) return;
    if (group == today)  // the day's part of the welfare block
      blocks[GlobalVar::LUA_FULIDATING_DATA].set(std::to_string(today), (*block)[today]);
    else
      blocks[group] = *block;
    SendEvent(EventControl::upopentimedata, group == today ? int(GlobalVar::LUA_FULIDATING_DATA) : group);
  }
};
const Feature feature = Feature().data<BlockControl>(Feature::state);
}  // namespace

const Value& JionPanel::getOpenFunction(int group) { return blocks[group]; }
const Value& JionPanel::entry(int group, int id) { return blocks[group][id]; }
