// What the treasures have been fed, as the server counts it.
#include "game/Feature.h"
#include "game/ZeroClear.h"
#include "item/ZhenBao.h"

using namespace EventControl;

namespace {

class TreasureControl : public BaseControl {
 public:
  TreasureControl() {
    pushMeagss(s_zhenbaoxinxi, on<&TreasureControl::askPoints>(this));
    pushMeagss(back, on<&TreasureControl::askPoints>(this));
    askPoints();
  }

 private:
  void askPoints() {
    ask(100685).then(on(this, [](SimpleMsg& m) {
      std::map<int, ZhenBao::Fed> all;
      for (int left = m.readCount(8); left > 0; --left) {
        int treasure = m.readInt();
        all[treasure].points = m.readAmount();
      }
      for (int left = m.readCount(8); left > 0; --left) {
        ZhenBao::Fed& fed = all[m.readInt()];
        for (int kinds = m.readCount(8); kinds > 0; --kinds) {
          int kind = m.readInt();
          fed.counts[kind] = m.readAmount();
        }
      }
      ZhenBao::fed = all;
      SendEvent(zhenbaoTold);
    }));
  }
};
const Feature feature = Feature().data<TreasureControl>();

}  // namespace
