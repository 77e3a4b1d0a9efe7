#include "base/Config.h"
#include "data/table/Tables.h"
#include "game/Feature.h"
#include "hud/Overlays.h"
#include "layout/paodianUI.h"
#include "world/map/MapSprite.h"

namespace {

// In some scenes, and wherever the server says so, one gains experience by being there.
class RestSpot : public BaseControl {
 public:
  RestSpot() {
    onReply(800281, on(this, [this](SimpleMsg& m) { show(m.readInt()); }));
    pushMeagss(EventControl::minmapChangeid, on(this, [this](int scene) {
                 if (std::exchange(scene_, scene) != scene && !Config::isJunLing)
                   show(Definitions::getPaodian().has(std::to_string(scene)));
               }));
  }

 private:
  void show(bool rests) { rests ? Overlays::show(view_, Overlays::strip) : Overlays::close(view_); }

  const Ref<paodianUI> view_ = make<paodianUI>();
  int scene_ = 0;
};

const Feature feature = Feature().data<RestSpot>();

}  // namespace
