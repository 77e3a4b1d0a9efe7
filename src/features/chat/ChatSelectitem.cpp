#include "chat/ChatUtil.h"
#include "data/ErrorUtil.h"
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "game/MessageAlert.h"
#include "layout/hanghuilist_2UI.h"
#include "people/Friends.h"
#include "platform/Window.h"
#include "ui/App.h"

namespace {

// What can be done with whoever said something. The next tap beside it closes it.
class ChatSelectitem : public hanghuilist_2UI {
 public:
  ChatSelectitem() {
    auto does = [this](UIButton& button, auto deed) {
      button.clickHandler = on(this, [this, deed] {
        close();
        deed(who_);
      });
    };
    does(*talk, [](const ChatObjVO& who) {
      UIopenManager::Open({.type = "mobileChat",
                           .index = ChatUtil::PRIVATE,
                           .action = MenuParams::OPEN,
                           .tag = Value::object({{"name", who.sendName.shown()}})});
    });
    does(*befriend, [](const ChatObjVO& who) { SendEvent(EventControl::s_addfriend, std::vector{who.id}); });
    does(*copy, [](const ChatObjVO& who) {
      Window::setClipboard(who.sendName.shown());
      ErrAlert::Alert("名字已复制");
    });
    does(*block, [](const ChatObjVO& who) {
      constexpr int question = 101933;
      MessageAlert::Instance().alertText(
          ErrorUtil::get(question, ChatUtil::typed(who.sendName.shown())),
          {.ok = on([id = who.id] { SendEvent(EventControl::s_addblack, id); }), .lable1 = "拉黑"});
    });
    UIMouseMgr::stage.pushMeagss(GLTouchEvent::TOUCH_BEGIN, on(this, [this](const PointerEvent& finger) {
                                   Point at = globalToLocal({finger.x, finger.y});
                                   if (isPopup() && !Rect{0, 0, width(), height()}.contains(at)) close();
                                 }));
  }

  void setData(const ChatObjVO& who) {
    who_ = who;
    lab_name->setText(who.sendName.shown());
    befriend->setVisible(!FriendDataControl::isFriend(who.id));
    popup(0.4, false);
  }

 private:
  ChatObjVO who_;
};
Ref<ChatSelectitem>& menu = GlobalVar::fresh<Ref<ChatSelectitem>>();

struct MenuControl : BaseControl {
  MenuControl() {
    pushMeagss(EventControl::chatPlayer, on([](const ChatObjVO& who) {
                 if (!menu) menu = make<ChatSelectitem>();
                 menu->setData(who);
               }));
  }
};
const Feature feature = Feature().data<MenuControl>();

}  // namespace
