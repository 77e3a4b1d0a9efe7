// By which names scripts ask for the rewards of activities, and hear of them.
#include "game/Feature.h"
#include "game/JionPanel.h"
#include "widgets/Awards.h"

using namespace EventControl;

namespace {

// How far the player is with all that a block lists.
auto asksAll(int group) {
  return std::function([group] {
    for (auto [name, settings] : JionPanel::getOpenFunction(group).items())
      if (const int id = Value(name).i()) SendEvent(sendawarddata, id);
  });
}
constexpr int ofIngots = 29999;

const EventNames names = EventNames()
                             .does("s_jierihuodong", asksAll(JionPanel::LUA_JIERI))
                             .does("s_kaifuitemdata", asksAll(JionPanel::LUA_KAIFUOPEND))
                             .does("s_kaifumubiao", asksAll(JionPanel::LUA_KAIFUMUBIAO))
                             .does("s_yuanbaoformedata", asksAll(ofIngots))
                             .does("qiandao_data", asksFor<>(101809))  // signed days of this month
                             .does("qiandao", asksFor<int, int>(101810))
                             .also("returnrequestaward", returnfuliawarddata)
                             .also("upkaifumubiao_award", returnfuliawarddata)
                             .also("upkaifu_mubiao", returnfuliawarddata)
                             .also("upchonghziactivity_chong", returnfuliawarddata)
                             .also("chongzhi_activity", returnfuliawarddata)
                             .also("hefu_award", returnfuliawarddata)
                             .also("upjieri_award", returnfuliawarddata)
                             .also("fengce_award", returnfuliawarddata);

// Some activities have a name of their own.
class AwardNames : public BaseControl {
 public:
  AwardNames() { pushMeagss(returnfuliawarddata, on<&AwardNames::tell>(this)); }

 private:
  void tell(int activity, bool claimed) {
    enum { firstRecharge = 1007, downloads = 1011, preview = 9001, tiers, tower = 20001 };
    auto states = [activity] { return Values{toValue(Awards::getAwardData(activity))}; };
    switch (activity) {
      case firstRecharge: return bus.SendEvent("firstRechargeState");
      case downloads: return bus.SendEvent(claimed ? "send_weiduan" : "returnweiduanxiazai", {claimed});
      case preview:
        return claimed ? bus.SendEvent("GongNengReceive") : bus.SendEvent("GongNengTiShi", states());
      case tiers: return bus.SendEvent("MobileMoneyDay", states());
      case tower: return bus.SendEvent("S_tongtianfuzhu", {claimed});
    }
  }
};

const Feature feature = Feature().data<AwardNames>();

}  // namespace
