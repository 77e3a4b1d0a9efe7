#include "chat/ChatUtil.h"
#include "data/ErrorUtil.h"
#include "game/Feature.h"
#include "game/UserData.h"
#include "layout/liaotian_xiaUI.h"
#include "ui/App.h"

namespace {

// The latest words of all channels, in the lower left corner. A tap opens the chat.
class MMenuLiaoTian3D : public UI3D {
 public:
  MMenuLiaoTian3D() {
    rootui = view_;
    view_->name = "chat";
    for (UILabel* line : {view_->older.get(), view_->newer.get()}) line->setAlign("none");  // cut at the edge
    view_->clickHandler = on([] { UIopenManager::Open({.type = "mobileChat"}); });
    pushMeagss(EventControl::MobileZhuKongChat, on<&MMenuLiaoTian3D::refresh>(this));
    App::stage.pushMeagss(App::RESIZE, on<&MMenuLiaoTian3D::place>(this));
    place();
    refresh();
    addToStage();
  }

 private:
  void place() {
    constexpr double side = 14, aboveEdge = 22;
    view_->setPosition(side + (isLongScreen() ? longScreemOffset() : 0),
                       StageObj::stageHeight() - view_->height() - aboveEdge);
  }
  void refresh() {
    constexpr int welcome = 101890;
    const ChatUtil::Lines& lines = ChatUtil::lines(ChatUtil::All);
    auto text = [&](size_t back) {
      if (back > lines.size()) return back == 1 ? ErrorUtil::get(welcome) : "";
      const ChatVO& line = *lines[lines.size() - back];
      return line.msgHead + (line.data.id.isZero() ? " " : "：") + line.msg;
    };
    view_->older->setText(text(lines.size() > 1 ? 2 : 1));
    view_->newer->setText(lines.size() > 1 ? text(1) : "");
  }

  const Ref<liaotian_xiaUI> view_ = make<liaotian_xiaUI>();
};
const Feature feature = Feature().hud<MMenuLiaoTian3D>();

}  // namespace
