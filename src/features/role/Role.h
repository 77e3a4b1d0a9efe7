#pragma once
#include "net/SceneLine.h"
#include "net/ServerConfig.h"
#include "net/ZRnet.h"
#include "ui/UIBase3D.h"

// Enters with the account's first character, and makes one when there is none.
class Role : public UIBase3D {
 public:
  explicit Role(Ref<ZRnet> net) : net_(std::move(net)) {
    net_->events.pushMeagss(ZRnet::LINE_LIST,
                            on(this, [this] { net_->enterLine(SceneLine::getInstance().getEnterLine()); }));
    net_->events.pushMeagss(ZRnet::ROLE_CREATE_SUCCESS, on(this, [this] { net_->selectRole(0); }));
  }
  void setScene(Scene3D* scene) override {
    UIBase3D::setScene(scene);
    if (!scene) return;
    if (net_->getRoleList().empty())
      net_->createRole({.nickname = ServerConfig::userID});
    else
      net_->selectRole(0);
  }

 private:
  const Ref<ZRnet> net_;
};
