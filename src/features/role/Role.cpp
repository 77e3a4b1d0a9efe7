#include "features/role/Role.h"

#include "base/Clock.h"
#include "data/text/ErrorUtil.h"
#include "engine/effect/EffectUtil.h"
#include "game/UrlManager.h"
#include "loader/Mloading.h"
#include "net/SceneLine.h"
#include "ui/gallery/Gallery.h"
#include "ui/stage/App.h"

Role::Role(Ref<ZRnet> net)
    : view(make<XuanJueOrChuangJueView>(net)), net_(std::move(net)), petals_(EffectUtil::getEffect("bj")) {
  auto arrived = on(this, [this] {
    isReady_ = true;
    place();
    ready();
  });
  background_->loadSkin(UrlManager::getCompPng("beijingxin", true), arrived, arrived);
  addChild(background_);
  if (petals_) addChild(petals_);
  App::stage.pushMeagss(App::RESIZE, on<&Role::place>(this));
  place();
  net_->events.pushMeagss(ZRnet::RET_ROLE_LIST, on<&Role::showRoles>(this));
  net_->events.pushMeagss(ZRnet::LINE_LIST, on<&Role::enterLine>(this));
  net_->events.pushMeagss(ZRnet::LINE_SELECTED, on<&Role::refused>(this));
  net_->events.pushMeagss(ZRnet::ROLE_SELECTED_ERROR, on<&Role::refused>(this));
}

void Role::place() {
  coverScreen(*background_);
  if (petals_) petals_->setPosition(StageObj::stageWidth() / 2, StageObj::stageHeight() / 2);
}

void Role::setScene(Scene3D* scene) {
  Box::setScene(scene);
  App::timer.clearTimer(on<&Role::blow>(this));
  if (!scene) return;
  if (petals_) App::timer.doFrameLoop(1, on<&Role::blow>(this));
  showRoles();
}

// Nothing else updates what lies in the interface.
void Role::blow() { petals_->update(double(Clock::now())); }

void Role::showRoles() {
  if (!scene()) return;
  view->setArray(net_->getRoleList());
  addChild(view);
}

void Role::enterLine() {
  if (scene()) net_->enterLine(SceneLine::getInstance().getEnterLine());
}

// The line or the character; 0 is the line's consent.
void Role::refused(int code) {
  if (!code || !scene()) return;
  showRoles();
  view->showerr(ErrorUtil::get(code));
}

namespace {
Ref<Role> show(const std::vector<RoleVO>& roles) {
  auto screen = make<Role>(make<ZRnet>());
  App::main->addChildAt(screen, 1);
  screen->view->setArray(roles);
  return screen;
}
const std::vector<RoleVO> two{
    {.id = {1, 0}, .nickname = "云浅雪", .lvl = 42, .gender = 2, .faction = 2, .lastLoginTime = 9},
    {.id = {2, 0}, .nickname = "踏雪寻梅听风煮酒", .lvl = 45, .gender = 1, .faction = 1}};
const Gallery::Window creating("role-create", [] { show({}); });
const Gallery::Window choosing("role", [] { show(two); });
const Gallery::Window marked("role-marked", [] { show(two)->view->choice->isEnterCDState(true); });
}  // namespace
