#include "data/Tables.h"
#include "game/Feature.h"
#include "layout/npcmianbanUI.h"

namespace {
constexpr const char* dialog = "renwu";

// The dialog of an NPC: shows the panel that a feature has brought for NPCs of its type.
class TalkView : public npcmianbanUI {
 public:
  void setDataSource(const Value& talk) override {
    int type = talk["type"].i();
    const Page* page = Feature::page(dialog, type);
    panel->removeAllChild();
    if (!page) return;
    Ref<View>& view = panels_[type];
    if (!view) view = page->make();
    panel->addChild(view);
    title->setAlign("center");
    title->setText(Definitions::getRobot(talk["npcid"]).name);
    view->setDataSource(talk);
  }

 private:
  std::map<int, Ref<View>> panels_;
};

const Feature feature = Feature().window<TalkView>(dialog, {.module = true, .anew = true, .inScene = true});
}  // namespace
