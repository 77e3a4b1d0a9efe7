#include "hud/MZhuKong3D.h"

#include "game/MessageAlert.h"
#include "game/PassWordState.h"
#include "game/UIopenManager.h"
#include "ui/App.h"
#include "ui/Tween.h"

namespace {

constexpr double size = 72, apart = 116, aboveEdge = 128;  // from the lower edge to the top of the buttons

void password() {
  constexpr int set = 0, change = 4;  // its panels
  bool none = PassWordState::passWordStateData.state == PassWordState::none;
  UIopenManager::Open({.type = "PassWordTwo", .index = none ? set : change});
}
void leave() {
  MessageAlert::Instance().alertText("确定返回登录吗？",
                                     {.ok = on([] { SendEvent(EventControl::restGame); })});
}

struct Entry {
  const char *name, *skin, *label;
  void (*open)();
};
// From the middle outwards, on the left and on the right in turn.
constexpr Entry entries[] = {{"password", "png.states.round-lock", "二级密码", password},
                             {"leave", "png.states.round-back", "返回登录", leave}};

}  // namespace

MZhuKong3D::MZhuKong3D() {
  rootui = make<UIBase3D>();
  for (const Entry& entry : entries) {
    auto button = make<UIButton>(entry.skin);
    button->name = entry.name;
    button->setSize(size, size);
    button->setVisible(false);
    button->clickHandler = on(this, [this, open = entry.open] {
      hideMenu();
      open();
    });
    auto label = make<UILabel>(entry.label);
    label->setSize(20);
    label->setColor(0xf3e9d6);
    label->setGlow(0.7);
    label->setAlign("center");
    label->setWidth(apart);
    label->setPosition((size - apart) / 2, size - 4);
    button->addChild(label);
    rootui->addChild(button);
    buttons_.push_back(button);
  }
  btn_hpmp_->name = "menu";
  btn_hpmp_->setSize(size, size);
  btn_hpmp_->clickHandler = on<&MZhuKong3D::slide>(this);
  rootui->addChild(btn_hpmp_);
  App::stage.pushMeagss(App::RESIZE, on<&MZhuKong3D::place>(this));
  App::stage.pushMeagss(GLTouchEvent::TOUCH_BEGIN, on<&MZhuKong3D::hideMenu>(this));
  place();
  addToStage();
}

void MZhuKong3D::place() {
  rootui->setPosition((StageObj::stageWidth() - size) / 2, StageObj::stageHeight() - aboveEdge);
}

void MZhuKong3D::slide() {
  constexpr double time = 0.2;
  open_ = !open_;
  for (int i = 0; i < int(buttons_.size()); ++i) {
    UIButton* button = buttons_[i];
    double x = apart * (i / 2 + 1) * (i % 2 ? 1 : -1);
    if (open_) button->setVisible(true);
    Tween::to(button, time,
              {.x = open_ ? x : 0, .done = on(button, [this, button] { button->setVisible(open_); })});
  }
}

void MZhuKong3D::hideMenu() {
  if (open_) slide();
}
