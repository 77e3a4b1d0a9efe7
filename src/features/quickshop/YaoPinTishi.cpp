#include "base/Clock.h"
#include "data/table/ItemConst.h"
#include "game/Feature.h"
#include "hud/Overlays.h"
#include "layout/yaopintishiUI.h"
#include "ui/stage/App.h"
#include "world/hook/ChiyaoControl.h"

namespace {

// Offers new potions to a wounded character that has none left. It goes after a while by itself, and then
// leaves the player in peace for ten minutes.
class YaoPinTishi : public BaseControl {
 public:
  YaoPinTishi() {
    view_->img_yao->setDataSource(Value::object({{"cid", int(ItemConst::WanNianXueShuang_CID)}}));
    view_->btn_buy->clickHandler = on(this, [this] {
      close();
      UIopenManager::Open({.type = "suishen", .action = MenuParams::OPEN});
    });
    pushMeagss(EventControl::noPotions, on<&YaoPinTishi::offer>(this));
  }
  ~YaoPinTishi() override { Overlays::close(view_); }

 private:
  void offer() {
    constexpr int stays = 10'000, pause = 600'000;  // milliseconds
    if (Clock::now() < next_) return;
    next_ = Clock::now() + stays + pause;
    Overlays::show(view_, Overlays::prompt);
    App::timer.doOnce(stays, on<&YaoPinTishi::close>(this));
  }
  void close() { Overlays::close(view_); }

  const Ref<yaopintishiUI> view_ = make<yaopintishiUI>();
  int64_t next_ = 0;  // not before
};
const Feature feature = Feature().data<YaoPinTishi>();

}  // namespace
