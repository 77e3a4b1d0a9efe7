#include "game/Siege.h"

#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "game/SystemMagess.h"

namespace {

RunningGame::Siege& told = GlobalVar::fresh<RunningGame::Siege>();

class SiegeControl : public BaseControl {
 public:
  SiegeControl() {
    onMessage(800243, on([](SimpleMsg& m) {
                told.gonghuiID = m.readInt64();
                m.readStr();
                m.readInt64(), m.readStr();                 // who leads it
                for (int i = 0; i < 4; ++i) m.readInt64();  // who helps him
                m.readInt();                                // the reward was taken
                told.applyTimer = m.readInt();
                SendEvent(EventControl::cityTaken);
              }));
    onReply(801307, on([](SimpleMsg& m) {  // another one has taken it
              m.readStr();
              told.gonghuiID = m.readInt64();
              SendEvent(EventControl::cityTaken);
            }));
    constexpr int asked = 309;
    pushMeagss(EventControl::serverNotice, on([](int notice, const Value& fields) {
                 if (notice == asked) told.applyTimer = fields[0].l();
               }));
    onMessage(500102, on(this, [this] { send(100547); }));  // in another scene
    send(100547);
  }
};
const Feature feature = Feature().data<SiegeControl>(Feature::state);

}  // namespace

const RunningGame::Siege& Siege::now() { return told; }
