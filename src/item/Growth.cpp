// Where the own character can go on: reborn, with a stronger shield, with a higher title of merit.
#include "data/table/Tables.h"
#include "data/text/ErrorUtil.h"
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "game/GongnengIsOpen.h"
#include "game/RedDot.h"
#include "game/UserData.h"
#include "item/PlayerProControl.h"
#include "item/Progress.h"

using namespace EventControl;

namespace {

const PlayerData& own() { return *UserData::getInstance().data; }

bool canBeReborn() {
  const Value& rows = Definitions::getTransData("data_base");
  return own().trangeLvl + 1 < int(rows.size()) && own().trangeXW >= rows[own().trangeLvl]["cultivation"].i();
}
bool canRaiseShield() {
  constexpr int tab = 2;
  const Value &now = Definitions::getShield(own().NeiGongLvl),
              &next = Definitions::getShield(own().NeiGongLvl + 1);
  return GongnengIsOpen::IssystemOpen("juese", tab) && !now.none() && !next.none() &&
         own().NeiGongExp >= now["max_exp"].i();
}
bool canRaiseTitle() {
  int needed = Definitions::getTitlePoint(own().chenghao)["need_gx"].i();
  return needed > 0 && own().gongxunzhi >= needed;
}

class GrowthControl : public BaseControl {
 public:
  GrowthControl() {
    pushMeagss(changezhuanshenglevel, on<&GrowthControl::beReborn>(this));
    pushMeagss(conversionlevel, on(this, [this] { ask(100109); }));
    for (auto& event : {renturnchangetranlvl, shield_data, r_gongxun, playerprochange})
      pushMeagss(event, on<&GrowthControl::mark>(this));
    mark();
  }

 private:
  // Whatever the server says, it is the level that is missing: the rest was checked before.
  void beReborn() {
    constexpr int needsLevel = -3808;
    ask(100108).quiet().orElse(on([](int code) {
      int level = own().trangeLvl;
      if (code)
        ErrAlert::Alert(ErrorUtil::get(needsLevel, level + 1,
                                       Definitions::getTransData("data_base")[level]["level"].i()));
    }));
  }
  void mark() {
    RedDot::set("juese.2.level", canRaiseShield());
    RedDot::set("juese.3.rebirth", canBeReborn());
    RedDot::set("juese.6.merit", canRaiseTitle());
  }
};

const Feature feature = Feature().data<GrowthControl>();

}  // namespace
