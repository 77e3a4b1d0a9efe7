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
bool isNoFriend(const OtherPlayer& who) { return !who.isMe() && !isFriend(who); }
bool isOther(const OtherPlayer& who) { return !who.isMe() && !isBlocked(who); }

void whisper(const OtherPlayer& who) {
  UIopenManager::Open({.type = "mobileChat",
                       .action = MenuParams::OPEN,
                       .tag = Value::object({{"name", calledHere(who.told.empty() ? who.name : who.told)}})});
}

void block(const OtherPlayer& who) {
  constexpr int question = 101933;
  MessageAlert::Instance().alertText(
      ErrorUtil::get(question, ChatUtil::typed(who.name)),
      {.ok = on([id = who.id] { SendEvent(s_addblack, id); }), .lable1 = ErrorUtil::get("other.blockNow")});
}
void copyName(const OtherPlayer& who) {
  Window::setClipboard(who.name);
  ErrAlert::Alert(ErrorUtil::get("other.copied"));
}

const OtherAction all[] = {
    {"other.whisper", isOther, whisper, 1},
    {"other.befriend", isNoFriend,
     [](const OtherPlayer& who) { SendEvent(s_addfriend, std::vector{who.id}); }, 2},
    {"other.unfriend", isFriend, [](const OtherPlayer& who) { SendEvent(s_delfriend, who.id); }, 7},
    {"other.block", isOther, block, 8},
    {"other.unblock", isBlocked, [](const OtherPlayer& who) { SendEvent(s_delblack, who.id, 1); }, 8},
    {"other.forgive", isEnemy, [](const OtherPlayer& who) { SendEvent(s_delblack, who.id, 0); }, 8},
    {"other.copy", nullptr, copyName, 9}};

class ChatTaps : public BaseControl {
 public:
  ChatTaps() {
    pushMeagss(chatPlayer, on([](const ChatObjVO& said) {
                 SendEvent(other_menu, OtherPlayer{said.id, said.sendName.shown(), said.sendName.full()});
               }));
  }
};

const Feature feature = [] {
  for (const OtherAction& action : all) OtherActions::add(action);
  return Feature().data<ChatTaps>();
}();

}  // namespace
