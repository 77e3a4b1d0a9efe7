#include "chat/ChatUtil.h"
#include "data/ErrorUtil.h"
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "people/Friends.h"
#include "support/InGame.h"
#include "support/Screen.h"
#include "world/User.h"

namespace {

struct Chat : Screen, InGame {
  Chat() {
    realm->newcomer.set("kept", Value::object());
    AnUtil::parsePlayerData(*UserData::getInstance().data, net->getSelectedRole());
    ServerConfig::chatServer = "127.0.0.1";
    ServerConfig::chatPort = realm->port(Realm::chat);
    controls = Feature::enter();
    EXPECT_TRUE(heard("聊天已连上"));
  }
  ~Chat() override {
    ServerConfig::chatServer.clear();
    controls.clear();
    EventControl::bus.dispose();
    GlobalVar::dispose();
    UserData::getInstance().dispose();
  }
  bool heard(const std::string& text, int channel = ChatUtil::All) {
    return until([&] {
      for (const Ref<ChatVO>& line : ChatUtil::lines(channel))
        if (line->msg.find(text) != std::string::npos) return true;
      return false;
    });
  }
  void pass(int milliseconds) {
    until([&, end = Clock::now() + milliseconds] { return Clock::now() >= end; }, 10);
  }
  std::vector<Ref<BaseControl>> controls;
};

}  // namespace

TEST_F(Chat, whispersAndIsAnsweredUntilThePartnerIsBlocked) {
  expectWarning("没有被处理", true);                  // nobody shows the scene
  ConnectionManager::gate().Send(SimpleCmd(100009));  // with its people
  const ChatUtil::Lines& lines = ChatUtil::lines(ChatUtil::PRIVATE);
  auto whisper = [&](const std::string& text) {
    SendEvent(EventControl::startSendChat,
              ChatObjVO{.type = ChatUtil::PRIVATE, .cont = ChatUtil::typed(text), .otherName = "云浅雪"});
    EXPECT_TRUE(heard(ChatUtil::typed(text), ChatUtil::PRIVATE));
    EXPECT_TRUE(lines.back()->data.own());
    pass(3000);  // she takes her time
  };
  whisper("你 <b>在</b> 吗？");
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines.back()->data.sendName.shown(), "云浅雪");

  Int64 her = lines.back()->data.id;
  const auto& [friends, enemies, blocked] = FriendDataControl::getAllData();
  SendEvent(EventControl::s_addfriend, std::vector{her});
  EXPECT_TRUE(until([&] { return friends.size() == 1; }, 10));
  SendEvent(EventControl::s_addblack, her);
  EXPECT_TRUE(until([&] { return blocked.size() == 1; }));
  EXPECT_TRUE(friends.empty());
  whisper("还在吗？");
  EXPECT_EQ(lines.size(), 3u);
}

TEST_F(Chat, comesBackWhenItsServerWasLost) {
  expectWarning("连接错误");
  realm->on(400006, [](Guest& guest, SimpleMsg&) { guest.close(); });
  SendEvent(EventControl::s_familychange);
  ASSERT_TRUE(heard("聊天断开了"));
  auto entered = [] {
    return std::ranges::count_if(ChatUtil::lines(ChatUtil::All), [](auto& line) {
      return line->msg.find("聊天已连上") != std::string::npos;
    });
  };
  pass(9000);
  EXPECT_EQ(entered(), 1);
  EXPECT_TRUE(until([&] { return entered() > 1; }, 20));
}
