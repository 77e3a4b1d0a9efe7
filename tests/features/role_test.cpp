#include "features/role/Role.h"

#include "data/FilterText.h"
#include "game/ErrAlert.h"
#include "game/MessageAlert.h"
#include "support/InGame.h"
#include "support/Screen.h"

namespace {

// The account's characters are on the screen, and the player taps.
struct RoleScreen : OnRealm, Screen {
  ~RoleScreen() override { MessageAlert::Instance().close(); }

  void signIn(std::vector<std::string> names = {}) {
    ServerConfig::isp = 1;
    Value roles = Value::list();
    for (const std::string& name : names) {
      Value role =
          Value::object({{"id", 100 + int(roles.size())}, {"name", name}, {"lvl", 7}, {"faction", 3}});
      for (auto [field, start] : realm->newcomer.items())
        if (!role.has(field)) role.set(field, start);
      roles.push(role);
    }
    realm->state.set("accounts", Value::object({{"player", Value::object({{"roles", roles}})}}));
    bool listed = false;
    net->events.pushMeagss(ZRnet::RET_ROLE_LIST, on([&] { listed = true; }));
    net->connect("127.0.0.1", realm->port(Realm::login));
    EXPECT_TRUE(until([&] { return listed; }));
    App::addChild(screen, true);
  }
  std::string names() const {
    std::string all;
    for (const RoleVO& role : net->getRoleList()) all += role.nickname + " ";
    return all;
  }
  // Says yes to the box that is up; gives what it asked.
  static std::string answer() {
    EXPECT_TRUE(MessageAlert::Instance().isPopup());
    std::string text = MessageAlert::Instance().wenzi->text();
    tap(*MessageAlert::Instance().but_1);
    return text;
  }
  static void pass(int seconds) {
    for (; seconds > 0; --seconds) {
      Clock::advance(1000);
      Loop::step();
    }
  }

  Ref<Role> screen = make<Role>(net);
  NewXuanJueView& choice = *screen->view->choice;
  dialog_chr_downUI& creation = *screen->view->creation;
};

}  // namespace

TEST_F(RoleScreen, createsACharacterAndEnters) {
  signIn();
  ASSERT_TRUE(creation.scene());
  EXPECT_FALSE(creation.juesename->text().empty());
  tap(*creation.sex->items()[1]);
  tap(*choice.view2);
  creation.juesename->setText("云浅雪");
  tap(*choice.clip_game);
  tap(*choice.clip_game);  // an impatient finger creates nobody else
  ASSERT_TRUE(until([&] { return !net->getSelectedRole().empty(); }));
  EXPECT_EQ(names(), "云浅雪 ");
  EXPECT_EQ(net->getRoleList().at(0).gender, 2);
  EXPECT_EQ(net->getRoleList().at(0).faction, 2);
}
