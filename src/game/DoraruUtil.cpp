#include "game/DoraruUtil.h"

#include <map>

#include "base/Clock.h"
#include "channel/QuickMgr.h"
#include "game/ErrAlert.h"
#include "game/GlobalVar.h"
#include "loader/GameLoader.h"
#include "net/LocalValueUtil.h"
#include "net/MobileConfig.h"
#include "net/RequestUtil.h"
#include "net/ServerConfig.h"
#include "platform/OS.h"

namespace {
std::map<int, Value> closed;  // by server

void serversArrived(const Value& answer) {
  const Value list = serversIn(answer);
  if (!list.size()) return;
  DoraruUtil::gameServerData = list;
  DoraruUtil::init();
}

void marksArrived(const Value& reply) {
  closed.clear();
  DoraruUtil::marksKnown = true;
  DoraruUtil::minServerOkTime = -1;
  if (reply["ret"].i() != 0) return ErrAlert::Alert(reply["msg"].s());
  DoraruUtil::isTestAccount = reply["is_test"].i() != 0;
  DoraruUtil::islastLoginSID = reply["sid"].i();
  for (const Value& entry : reply["list"]) {
    closed[entry["sid"].i()] = entry;
    int64_t end = entry["endtime"].l();
    if (DoraruUtil::minServerOkTime < 0 || end < DoraruUtil::minServerOkTime)
      DoraruUtil::minServerOkTime = end;
  }
  SendEvent(EventControl::r_serverlist);
}
}  // namespace

std::string DoraruUtil::serverID() {
  for (const Value& server : gameServerData)
    if (server["isp"].i() == ServerConfig::isp) return server["ID"].s();
  return "";
}

void DoraruUtil::init() {
  onGetMsList();
  SendEvent(EventControl::r_serverlist);
}

void DoraruUtil::ReqServerData() {
  RequestUtil::reqInfo("GetServerList",
                       {{"agentName", MobileConfig::realPid()},
                        {"version", MobileConfig::version()},
                        {"aid", MobileConfig::applicationId},
                        {"platform", OS::isIphone() ? "ios" : "android"},
                        {"r", int(Clock::wall() % 16777215)}},
                       on<serversArrived>());
}

void DoraruUtil::onGetMsList(Handler<> answered, Handler<int> failed) {
  marksKnown = false;
  RequestUtil::reqInfo(
      "getMSList",
      {{"ad", MobileConfig::realPid()}, {"token", LocalValueUtil::getValue(LocalValueUtil::token)}},
      on([answered](const Value& reply) {
        marksArrived(reply);
        answered();
      }),
      on([answered, failed](int status) {
        if (!status) return failed(status);
        closed.clear();  // a page that is out of order closes no server
        marksKnown = true;
        answered();
      }));
}

const Value& DoraruUtil::maintenance(int server) {
  static const Value open;
  auto found = closed.find(server);
  return found == closed.end() ? open : found->second;
}

void DoraruUtil::setRoleData(const std::string& name, int level, bool isCreat) {
  QuickMgr::Instance().SetGameRoleInfo({.roleName = name,
                                        .uid = ServerConfig::userID,
                                        .level = std::to_string(level),
                                        .sid = std::to_string(ServerConfig::isp),
                                        .serverName = GlobalVar::severObj["Name"].s()},
                                       isCreat);
}

void DoraruUtil::sendCreateRole(const std::string& name) {
  RequestUtil::report("create_log", {{"account", ServerConfig::userID},
                                     {"name", name},
                                     {"sid", ServerConfig::isp},
                                     {"oid", MobileConfig::realPid()},
                                     {"appid", MobileConfig::appid()}});
}
