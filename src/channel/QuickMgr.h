#pragma once
#include <string>
#include <vector>

#include "base/EventControl.h"
#include "net/RequestUtil.h"

namespace EventControl {
inline constexpr Event<std::string> channelNotice{
    "channelNotice"};  // to be shown in a box that asks for "确定"
}

// Signs in and pays through the distribution channel. Three kinds of them differ in the names of their
// fields; the app's configuration says which one it was built for. It lives for the whole run of the app.
class QuickMgr : public Counted {
 public:
  static QuickMgr& Instance();
  QuickMgr();

  const bool IS_PP, IS_YJ;  // the channels PAPA and YiJie; neither: the default one

  // The loader program calls this once, before there is anybody to listen: what the channel tells is kept
  // until then.
  static void registerNotices();
  // From now on the channel is listened to. The handler gets the login data when the player switched
  // accounts.
  void InitQuick(Handler<const Value&> logoutHandler);

  // False: the channel is not ready, try again soon. Else loginData() follows, or the player gave up.
  bool quickLogin();
  void quickLoginOut();
  const Value& loginData() const { return loginData_; }  // none: nobody is signed in. Secret

  struct Role {
    std::string roleName, uid, level, vip = "0";
    std::string sid, serverName;
  };
  void SetGameRoleInfo(const Role& role, bool isCreat = false);

  struct Order {
    std::string orderID, goodsID, amount, count;
    std::string goodsName = "元宝";
  };
  void SetGamePayment(const Order& order, const Role& role);
  // Once the channel reports a payment, the web service is asked whether this order arrived.
  void add_order_wv(const std::string& o_id);

  enum Notice { NOTIF_INIT, NOTIF_LOGIN, NOTIF_LOGOUT, NOTIF_SwitchAccount, NOTIF_PAY, NOTIF_EXIT };
  enum State { STATE_SUCCESS, STATE_FAILED, STATE_CANCEL };
  enum Function { FUNC_LOGIN, FUNC_SetGameRoleInfo, FUNC_PAY, FUNC_LOGOUT };

 private:
  void noticed(const Value& notice);
  void signedOut();
  void switched(const Value& account);
  void paid(const Value& answer);
  void verify();

  struct Paid : Counted {
    std::string id;
    RequestUtil::Parameters query;
    int asked = 0;
    enum { waiting, inFlight, finished } state = waiting;
  };
  void ask(Ref<Paid> order);

  bool isQuickInitOk_;
  Value loginData_;
  Handler<const Value&> logoutHandler_;
  std::vector<Ref<Paid>> orders_, nextOrders_;  // those of the running check, and later ones
  bool verifying_ = false;
};
