#pragma once
#include <span>

#include "data/record/UsData.h"
#include "layout/user_eqUI.h"
#include "widgets/GameClip2D.h"

// The figure of somebody with what he wears, wherever a layout holds `user_eq`: the own character, kept up to
// date, until it is given somebody else.
class User_eq : public user_eqUI {
 public:
  User_eq();

  void setusdata(const Ref<UsData>& player);
  // Tries on fashion or a phantom weapon, see EqConst, without wearing it.
  void changeGameClip(const TableKey& item, int part);
  void resetGameClip();  // as he is dressed

  struct Place {
    int part;
    const char* picture;  // stands there while nothing is worn
  };

 private:
  std::array<std::pair<List*, std::span<const Place>>, 3> lists() const;
  void appeared() override;
  void show();
  void dropped(const Ref<UIBase3D>& from, const Value& what);

  std::map<int, Ref<UIImage>> empty_;  // those pictures, by part
  Ref<UsData> player_;                 // null: the own character
  const Ref<GameClip2D> wings_ = make<GameClip2D>(), body_ = make<GameClip2D>(), weapon_ = make<GameClip2D>();
};
