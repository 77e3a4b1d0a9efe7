#include "data/DateUtil.h"
#include "game/JionPanel.h"
#include "game/UserData.h"
#include "game/ZeroClear.h"
#include "hud/MenuButtons.h"
#include "ui/App.h"
#include "world/Player.h"

namespace {
constexpr double size = 64, apart = 100, rowHeight = 104, top = 14, edge = 300;  // the map lies in the corner
constexpr int inRow = 6;

// The server may say which buttons there are, from which level and from which day after its opening.
bool listed(const std::string& name) {
  const Value& list = JionPanel::getOpenFunction(JionPanel::LUA_INITYOUSHANGBTNDATA)["func_open"];
  if (list.none()) return true;
  for (size_t i = 0; i < list["open"].size(); ++i)
    if (list["open"][i].text() == name)
      return UserData::getInstance().data->lvl >= list["level"][i].i() &&
             DateUtil::openday() + 1 >= list["kaifu_day"][i].i();
  return false;
}

// The events that go on, and halls that are always open, in rows from the upper right corner inwards. They
// make room for windows.
class MURightUp3D : public UI3D {
 public:
  MURightUp3D() {
    rootui = make<UIBase3D>();
    for (const MenuButton& entry : Feature::buttons(MenuButton::corner))
      buttons_.emplace_back(entry, menuButton(entry, size));
    for (const auto& [entry, button] : buttons_) rootui->addChild(button);
    pushMeagss(EventControl::upopentimedata, on<&MURightUp3D::place>(this));
    pushMeagss(EventControl::playerlvlup, on<&MURightUp3D::place>(this));
    pushMeagss(EventControl::zeroClear, on<&MURightUp3D::place>(this));
    pushMeagss(EventControl::mobiletask_show, on<&UIBase3D::setVisible>(rootui.get()));
    App::stage.pushMeagss(App::RESIZE, on<&MURightUp3D::place>(this));
    place();
    addToStage();
  }

 private:
  void place() {
    double x = StageObj::stageWidth() - edge - (isLongScreen() ? longScreemOffset() : 0);
    int count = 0;
    for (const auto& [entry, button] : buttons_) {
      bool there = listed(entry.name) && (!entry.there || entry.there());
      button->setVisible(there);
      if (!there) continue;
      button->setPosition(x - apart * (count % inRow + 1), top + rowHeight * (count / inRow));
      ++count;
    }
  }

  std::vector<std::pair<MenuButton, Ref<UIButton>>> buttons_;
};
const Feature feature = Feature().hud<MURightUp3D>();
}  // namespace
