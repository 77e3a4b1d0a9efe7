#pragma once
#include <array>

#include "world/GameClip3D.h"

// What one sees of an actor: the parts of its body in the order that suits the side one sees it from, and the
// effects on it. Its place is where the actor stands.
class MulitBody : public GameObject3D {
 public:
  MulitBody();

  enum Part { BODY = 1, WUQI, CHIB };  // body, weapon, wings
  // Made when first asked for; weapon and wings follow the body.
  GameClip3D& part(Part part);
  GameClip3D* getPart(Part part) const { return bodyDic_[part]; }  // null unless it was

  void setDir(int dir);
  void setAction(int action, bool once = false);

  void setStop(bool stop);  // petrified
  void setborder(bool border, uint32_t color = 0xFF0000);
  void setRGB(float r, float g, float b);
  void setAlpha(double alpha) override;

  // Effects in front of the body or behind it. Those by name are pictures of AnCategory::USER; with `once`
  // they leave when they are over.
  void addeffect(const Ref<GameObject3D>& effect, bool behind = false);
  Ref<GameClip3D> addEffdat(std::string_view name, bool once = true, bool behind = false, int dir = -1,
                            int speed = 80);
  void addclipeff(const Ref<GameClip3D>& clip, bool behind = false);

  void chengeTitle(const std::vector<int>& ids);
  void setTitleVis(bool visible);
  void updateTitlePos(double height);  // above the name, one over the other

  int down = 0;  // 1 and 2 lie on the ground, below all that stand

 private:
  void changeBodychild();

  const Ref<GameObject3D> bodyNode_ = make<GameObject3D>();  // upright
  std::array<Ref<GameClip3D>, CHIB + 1> bodyDic_;
  std::vector<Ref<GameObject3D>> titleArr_;
  bool titleVis_ = true;
  int lastDir_ = 5, action_ = 0;
};
