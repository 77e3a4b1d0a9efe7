#include <unistd.h>

#include "Realm.h"
#include "base/Clock.h"
#include "base/Loop.h"
#include "net/RequestUtil.h"
#include "net/SceneLine.h"
#include "net/ServerConfig.h"
#include "net/ZRnet.h"
#include "support/support.h"

namespace {

// A player at the sign-in. `heard` is what was told, in order.
struct SignIn : testing::Test {
  SignIn() {
    EXPECT_TRUE(realm->start());
    ServerConfig::userID = "player";
    auto tell = [this](auto& event, const char* name) {
      net->events.pushMeagss(event, on([this, name] { heard += std::string(name) + " "; }));
    };
    net->events.pushMeagss(ConnectEvent::CONNECTTED, on([this] { net->login(); }));
    net->events.pushMeagss(ConnectEvent::CONNECTION_ERROR,
                           on([this](int code) { heard += "error" + std::to_string(code) + " "; }));
    net->events.pushMeagss(ZRnet::ROLE_CREATE_ERROR,
                           on([this](int code) { heard += std::to_string(code) + " "; }));
    net->events.pushMeagss(ZRnet::ROLE_SELECTED_ERROR,
                           on([this](int code) { heard += std::to_string(code) + " "; }));
    tell(ZRnet::RET_ROLE_LIST, "roles");
    tell(ZRnet::ROLE_CREATE_SUCCESS, "created");
    tell(ZRnet::LINE_LIST, "lines");
    tell(ZRnet::ROLE_SELECTED, "ready");
    pushMeagss(EventControl::restGame, on(net.get(), [this] { heard += "restGame "; }));
  }
  ~SignIn() override {
    net->dispose();
    realm->closeAll();
  }

  bool until(std::string_view last) {
    for (int i = 0; i < 3000 && !heard.ends_with(last); ++i) {
      Loop::step();
      Clock::advance(1);
      usleep(200);
    }
    EXPECT_TRUE(heard.ends_with(last)) << heard;
    return heard.ends_with(last);
  }
  void toRoles() {
    net->connect("127.0.0.1", realm->port(Realm::login));
    until("roles ");
  }
  void enter() {
    net->createRole({.nickname = "沧澜", .gender = 2, .faction = 2});
    until("created ");
    net->selectRole(0);
    until("lines ");
    net->enterLine(SceneLine::getInstance().getEnterLine());
    until("ready ");
  }

  Ref<Realm> realm = make<Realm>();
  Ref<ZRnet> net = make<ZRnet>();
  std::string heard;
};

}  // namespace

TEST_F(SignIn, leadsToTheGamesDoor) {
  toRoles();
  EXPECT_TRUE(net->getRoleList().empty());
  enter();
  EXPECT_EQ(heard, "roles created lines ready ");
  SimpleMsg me({500004}, net->getSelectedRole());
  me.readInt64();
  EXPECT_EQ(me.readStr(), "s1.沧澜");
  EXPECT_EQ(net->getRoleList().at(0).faction, 2);
  const SceneLineVO* scene = SceneLine::getInstance().get(Realm::firstScene);
  ASSERT_TRUE(scene);
  bool bound = false;
  net->gate().events.pushMeagss(ConnectEvent::M_CONNECTTED, on([&] { bound = true; }));
  EXPECT_TRUE(net->gate().mConnect(scene->host, scene->port));
  for (int i = 0; i < 1000 && !bound; ++i) Loop::step(), usleep(200);
  EXPECT_TRUE(bound);
  EXPECT_FALSE(net->gate().mConnect(scene->host, scene->port));
}

TEST_F(SignIn, tellsWhyItWasRefused) {
  toRoles();
  net->createRole({.nickname = "玄微子"});
  until("created ");
  net->createRole({.nickname = "玄微子"});
  until("-1103 ");
  realm->trouble.refuseRole = -1200;
  net->selectRole(0);
  until("lines ");
  net->enterLine(1);
  until("-1200 ");
  net->deleteRole(0);
  until("roles ");
  EXPECT_TRUE(net->getRoleList().empty());

  realm->trouble.refuseLogin = ZRnet::maintenance;
  net->closeAll();
  net->connect("127.0.0.1", realm->port(Realm::login));
  until("error-1000 ");
}

TEST_F(SignIn, givesUpAfterTenAttemptsWithPauses) {
  int64_t start = Clock::now();
  expectWarning("连接错误");
  for (int i = 0; i < 9; ++i) expectWarning("连接错误");
  net->connect("127.0.0.1", 1);
  for (int i = 0; i < 4000 && !heard.ends_with("restGame "); ++i) {
    Loop::step();
    Clock::advance(10);
    usleep(50);
  }
  EXPECT_EQ(heard, "error0 error0 error0 error0 error0 error0 error0 error0 error0 restGame ");
  EXPECT_GT(Clock::now() - start, 9000);
}

TEST_F(SignIn, survivesWhateverTheServerDoes) {
  toRoles();
  struct Case {
    std::function<void()> trouble;
    const char* told;
    const char* warned;
  } cases[] = {
      {[&] { realm->trouble.cutAfter = 20; }, "error0 ", "连接错误"},
      {[&] { realm->trouble.wrongLength = 40; }, "error0 ", "no frame has this length"},
      {[&] { realm->trouble.wrongLength = 60000; }, "error-1555 ",
       nullptr},  // waits for more, and asks in vain
      {[&] { realm->trouble.silent = true; }, "error-1555 ", nullptr},
      {[&] { realm->closeAll(-9902); }, "error-9902 ", "连接错误"},
  };
  for (const Case& c : cases) {
    heard.clear();
    if (c.warned) expectWarning(c.warned);
    c.trouble();
    net->selectRole(0);
    for (int i = 0; i < 5000 && heard.empty(); ++i) {
      Loop::step();
      Clock::advance(10);
      usleep(100);
    }
    EXPECT_EQ(heard, c.told);
    for (int i = 0; i < 20; ++i) Loop::step(), usleep(100);
    realm->trouble = {};
    net->closeAll();
    toRoles();
  }
}

TEST_F(SignIn, theWebServiceKnowsItsPlayers) {
  // In place of the shipped configuration.
  std::string answers;
  auto ask = [&](const std::string& page, const RequestUtil::Parameters& parameters) {
    Value reply;
    Http::get(realm->url() + "phonetool/" + page + ".aspx?" + RequestUtil::buildQuery(parameters),
              on([&](HttpReply& r) { reply = std::string(textOf(r.body)); }));
    for (int i = 0; i < 2000 && reply.none(); ++i) Loop::step(), usleep(200);
    return reply.s();
  };
  std::string first = ask("yjauth", {{"account", "张三"}, {"password", "a&b"}});
  EXPECT_NE(first.find("\"ret\":0"), std::string::npos) << first;
  EXPECT_EQ(ask("yjauth", {{"account", "张三"}, {"password", "a&b"}}), first);
  EXPECT_NE(ask("yjauth", {{"account", "张三"}, {"password", "x"}}).find("账号或密码错误"),
            std::string::npos);
}
