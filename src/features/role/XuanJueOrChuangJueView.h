#pragma once
#include "features/role/NewXuanJueView.h"
#include "layout/dialog_chr_downUI.h"
#include "net/ZRnet.h"

// Chooses a character to play, or creates one. While one enters, it is off the screen.
class XuanJueOrChuangJueView : public Box {
 public:
  explicit XuanJueOrChuangJueView(Ref<ZRnet> net);

  const Ref<NewXuanJueView> choice = make<NewXuanJueView>();
  const Ref<dialog_chr_downUI> creation = make<dialog_chr_downUI>();  // there while one is created

  void setArray(const std::vector<RoleVO>& roles);      // of the account; without any, one is created
  void showerr(const std::string& text, int code = 0);  // and lets the player try again

 private:
  void place();
  void back();
  void enter();

  void choose();
  void listIndex(int index);
  void askDelete();
  void askDeleteNow();
  void askRestore();
  void erase(Int64 role);
  void eraseNext();
  void erased(const EventControl::RoleDeletion& what);

  void create();
  void showCallings();
  void setSex(int tab);
  void drawName();
  void createRole();
  void created(int index);
  void createError(int code);

  const Ref<ZRnet> net_;
  std::vector<RoleVO> roles_;
  int listIndex_ = 0;  // the chosen one of them
  // Being deleted, one after the other: the server counts by places, which move with each.
  std::vector<Int64> doomed_;
  bool creating_ = false;
  int faction_ = 1, sex_ = 1;  // of the new one
};
