#pragma once
#include <array>
#include <string>

#include "equip/Figure.h"
#include "ui/UILabel.h"

// The five who lead a guild, each standing in his place above his name: the leader first, then two deputies
// and two elders. Whoever is not known yet, or is nobody, is said to be absent.
//   const Officers officers_{{seat1.get(), ...}, {name1.get(), ...}};
class Officers {
 public:
  static constexpr size_t all = 5;
  using Ids = std::array<Int64, all>;

  Officers(const std::array<UIBase3D*, all>& places, const std::array<UILabel*, all>& names);

  // The leader's name, if it is known before he is; a lord wears the robe of the royal city.
  void show(const Ids& ids, const std::string& leader = {}, bool lord = false);

 private:
  struct Seats : Counted {
    void seat(Int64 id, size_t place, const Ref<UsData>& who);
    Ids ids;
    std::array<Ref<Figure>, all> figures;
    std::array<Ref<UIImage>, all> outlines;  // of those who are absent
    std::array<Ref<UILabel>, all> names;
    bool lord = false;
  };
  const Ref<Seats> seats_ = make<Seats>();
};
