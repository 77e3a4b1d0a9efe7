// What can be done with another player as long as one knows who he is. Teams, guilds and trade bring theirs.
#include "chat/ChatUtil.h"
#include "data/text/ErrorUtil.h"
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "game/MessageAlert.h"
#include "people/Friends.h"
#include "people/OtherPlayer.h"
#include "platform/Window.h"

using namespace EventControl;

namespace {

bool isFriend(const OtherPlayer& who) { return FriendDataControl::isFriend(who.id); }
bool isEnemy(const OtherPlayer& who) { return FriendDataControl::isEnemy(who.id); }
bool isBlocked(const OtherPlayer& who) { return FriendDataControl::isBlocked(who.id); }
bool isStranger(const OtherPlayer& who) { return !who.isMe() && !isFriend(who) && !isBlocked(who); }
bool isOther(const OtherPlayer& who) { return !who.isMe() && !isBlocked(who); }

void whisper(const OtherPlayer& who) {
  UIopenManager::Open(
      {.type = "mobileChat", .action = MenuParams::OPEN, .tag = Value::object({{"name", who.name}})});
}

void block(const OtherPlayer& who) {
  constexpr int question = 101933;
  MessageAlert::Instance().alertText(
      ErrorUtil::get(question, ChatUtil::typed(who.name)),
      {.ok = on([id = who.id] { SendEvent(s_addblack, id); }), .lable1 = "拉黑"});
}
void copyName(const OtherPlayer& who) {
  Window::setClipboard(who.name);
  ErrAlert::Alert("名字已复制");
}

const OtherAction all[] = {
    {"私聊", isOther, whisper, 1},
    {"加好友", isStranger, [](const OtherPlayer& who) { SendEvent(s_addfriend, std::vector{who.id}); }, 2},
    {"删除好友", isFriend, [](const OtherPlayer& who) { SendEvent(s_delfriend, who.id); }, 7},
    {"加入黑名单", isOther, block, 8},
    {"删黑名单", isBlocked, [](const OtherPlayer& who) { SendEvent(s_delblack, who.id, 1); }, 8},
    {"删除仇人", isEnemy, [](const OtherPlayer& who) { SendEvent(s_delblack, who.id, 0); }, 8},
    {"复制名字", nullptr, copyName, 9}};

class ChatTaps : public BaseControl {
 public:
  ChatTaps() {
    pushMeagss(chatPlayer, on([](const ChatObjVO& said) {
                 SendEvent(other_menu, OtherPlayer{said.id, said.sendName.shown()});
               }));
  }
};

const Feature feature = [] {
  for (const OtherAction& action : all) OtherActions::add(action);
  return Feature().data<ChatTaps>();
}();

}  // namespace
