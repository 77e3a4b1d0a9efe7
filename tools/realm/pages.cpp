// Web service and resource server.
#include <map>

#include "base/Log.h"
#include "base/Text.h"
#include "format/Json.h"
#include "platform/Crypto.h"
#include "platform/NRTUtils.h"
#include "realm/GiftCodes.h"
#include "realm/Orders.h"
#include "realm/Referral.h"

namespace {
constexpr const char* textCode = "1234";  // what every phone would be sent

WebServer::Answer json(const Value& value) {
  std::string text = writeJson(value);
  return {200, Bytes(text.begin(), text.end())};
}
WebServer::Answer refuse(int ret, const char* message) {
  return json(Value::object({{"ret", ret}, {"msg", message}}));
}

// A mark that only this run of the realm can make: a token is an account's name with its mark.
std::string markOf(const std::string& text) {
  static const Bytes key = Crypto::random(16);
  return Crypto::hex(Crypto::hmacSha1(key, bytesOf(text)));
}
std::string tokenOf(const std::string& account) { return account + "." + markOf(account); }
std::string holderOf(const std::string& token) {
  std::string account = token.substr(0, token.rfind('.'));
  return !account.empty() && tokenOf(account) == token ? account : "";
}

// What each page has to be told, beside "appid".
const std::map<std::string, std::string> wanted{
    {"GetServerList", "agentName version aid platform r"},
    {"Notice", "agentName version"},
    {"getMSList", "ad token"},
    {"yjauth", "duid ad codeid"},
    {"quickauth", "ad qtoken pf quid nickname duid codeid"},
    {"quickauth2", "ad qtoken MemberId MemberNo MemberNick MemberMobile codeid duid"},
    {"check", "token ac"},
    {"send", "phone"},
    {"bind", "token phone code"},
    {"unbind", "token phone code"},
    {"feedback", "token text"},
    {"payorder", "sid oid money pf token role_name"},
    {"getOrderStatus", "token orderid"},
    {"myCode", "token"},
    {"cash", "token"},
    {"cashList", "token"},
    {"withdrawList", "token"},
    {"bindCode", "token code uid nickname"},
    {"withdraw", "token transfer"},
    {"p2pBind", "token phone alipay name"}};

std::string digestOf(const std::string& account, const std::string& password) {
  return Crypto::hex(Crypto::sha256(bytesOf(account + "\n" + password)));
}

}  // namespace

void Realm::webRules() {
  web->answer = [this](const WebServer::Request& request) -> WebServer::Answer {
    const std::string& path = request.path;
    if (path.starts_with("/phonetool/") && path.ends_with(".aspx"))
      return page(path.substr(11, path.size() - 16), request.query);
    if (path == "/servertool/new_gift.aspx") return json(redeem(*this, request.query));
    if (path == "/trouble") {
      trouble = Value::object();
      for (auto& [name, value] : request.query) trouble.set(name, value);
      web->delay = trouble["slow"].i();
      return json(trouble);
    }
    if (path == "/clock") {  // ?at=202612241959&began=20261222
      auto at = request.query.find("at");
      if (at != request.query.end()) setClock(std::atoll(at->second.c_str()));
      auto began = request.query.find("began");
      if (began != request.query.end()) begin(std::atoi(began->second.c_str()));
      return json(wall() / 1000);
    }
    if (path.starts_with("/files/v1/")) return clip(path, request);
    std::string name = path.starts_with("/res/") ? path.substr(5) : "";
    auto file = NRTUtils::isSafePath(name) ? NRTUtils::readByte(files + name) : std::nullopt;
    return file ? WebServer::Answer{200, std::move(*file)} : WebServer::Answer{404, {}};
  };
}

// The store of spoken words. It wants to know who brings one.
WebServer::Answer Realm::clip(const std::string& path, const WebServer::Request& request) {
  if (request.body.empty()) {
    auto found = clips.find(path);
    return found == clips.end() ? WebServer::Answer{404, {}} : WebServer::Answer{200, found->second};
  }
  auto proof = Crypto::unbase64(request.authorization);
  constexpr size_t digest = 20;
  if (!proof || proof->size() < digest) return {403, {}};
  ByteView about = ByteView(*proof).subspan(digest);
  bool ours = textOf(about).ends_with("&f=" + path.substr(9)) &&
              Crypto::hmacSha1(bytesOf(clipKey), about) == Bytes(proof->begin(), proof->begin() + digest);
  if (!ours || trouble.has("refuseClips")) return json(Value::object({{"message", "ERROR"}}));
  constexpr std::string_view type = "application/octet-stream\r\n\r\n", end = "\r\n--";
  std::string_view file = std::string_view(request.body).substr(request.body.find(type) + type.size());
  file = file.substr(0, file.rfind(end, file.size() - 3));
  clips[path] = Bytes(file.begin(), file.end());
  return json(Value::object(
      {{"message", "SUCCESS"}, {"data", Value::object({{"source_url", url() + path.substr(1)}})}}));
}

WebServer::Answer Realm::page(const std::string& name, const WebServer::Query& query) {
  auto asked = [&](const char* key) {
    auto found = query.find(key);
    return found == query.end() ? std::string() : found->second;
  };

  if (auto page = wanted.find(name); page != wanted.end())
    for (std::string_view field : split(page->second, " "))
      if (!query.contains(std::string(field)) || !query.contains("appid")) {
        Log::warn("page asked without appid or", field, name);
        return refuse(6, "请求不完整");
      }

  if (name == "ver") return json(Value::object({{"version", Value::object({{"verNum", "1.0.3"}})}}));

  if (name == "feedback") return json(Value::object({{"ret", 0}}));

  if (Value answer = referral(*this, name, holderOf(asked("token")), query); !answer.none())
    return json(answer);

  if (name == "GetServerList") {
    constexpr int64_t day = 86'400'000;
    int64_t first = began();
    Value list = Value::list();
    for (const Place& place : places) {
      list.push(Value::object({{"Name", place.name},
                               {"isp", int(list.size()) + 1},
                               {"open_time", first - day * place.opened},
                               {"server_statue", list.size() == 0 ? trouble["serverState"].i() : 0},
                               {"login_type", "true"},
                               {"my_service", int(list.size()) + 1 == offered},
                               {"server", "127.0.0.1"},
                               {"port", port(login)},
                               {"chatserver", "127.0.0.1"},
                               {"chatport", port(chat)},
                               {"res", files.empty() ? "" : url() + "res/"},
                               {"flag", "key"},
                               {"time", std::to_string(wall() / 1000)},
                               {"cm", 1}}));
    }
    return json(list);
  }

  if (name == "Notice" && asked("type") == "2")  // what stands beside the login
    return json(
        Value::list({Value::object({{"Context", "新服 <font color='#f6cf7c'>云深不知处</font> 今日开启"}})}));
  if (name == "Notice") {
    std::string text = trouble["notice"].s();
    if (text.empty()) text = "江湖初开，雾锁青石。<br/>愿诸位少侠，踏雾而行。";
    return json(Value::list({Value::object({{"Title", "公告"}, {"Context", text}, {"time", "2026-12-22"}})}));
  }

  if (name == "yjauth" || name == "quickauth" ||
      name == "quickauth2") {  // the first sign-in makes the account
    bool yijie = name == "yjauth";
    std::string who = asked(yijie ? "UID" : name == "quickauth2" ? "MemberId" : "quid");
    if (who.empty()) return refuse(1, "请输入账号");
    Value known = account(who);
    std::string digest =
        digestOf(who, asked(yijie ? "Token" : "qtoken"));  // the password, or the channel's word
    if (!known.has("password")) known.set("password", digest), changed();
    if (known["password"].text() != digest) return refuse(2, "账号或密码错误");
    Value user =
        Value::object({{"account", who}, {"token", tokenOf(who)}, {"bindPhone", known["phone"].s()}});
    return json(Value::object({{"ret", 0}, {"user", user}}));
  }

  if (name == "payorder") {
    int64_t role = std::atoll(asked("role_id").c_str());
    for (const Value& account : state["accounts"])
      for (const Value& one : account["roles"])  // who pays without a channel tells only the name
        if (!role && asked("role_name") == one["name"].text()) role = one["id"].l();
    std::string number = order(*this, role, std::atoi(asked("money").c_str()));
    if (number.empty()) return refuse(5, "现在买不了，钱没动");
    return json(Value::object({{"ret", 0}, {"data", Value::object({{"orderid", number}})}}));
  }

  if (name == "check" || name == "getMSList") {
    if (holderOf(asked("token")).empty()) return refuse(3, "登录已过期，请重新登录");
    Value closed = Value::list();
    if (trouble.has("maintenance"))
      closed.push(
          Value::object({{"sid", "1"}, {"endtime", wall() / 1000 + 3600}, {"desc", trouble["maintenance"]}}));
    bool tester = trouble["tester"].b();
    return json(Value::object({{"ret", 0}, {"is_test", tester}, {"sid", "1"}, {"list", closed}}));
  }

  if (name == "identity") {  // "1" an adult, "2" a minor, by the date of birth in the number
    std::string card = asked("card");
    int born = std::atoi(card.size() == 18 ? card.substr(6, 4).c_str() : ("19" + card.substr(6, 2)).c_str());
    return {200, {uint8_t(born <= 2008 ? '1' : '2')}};
  }

  if (name == "bind" || name == "unbind") {
    Value known = account(holderOf(asked("token")));
    if (asked("code") != textCode) return refuse(4, "验证码错误");
    known.set("phone", name == "bind" ? asked("phone") : "");
    changed();
  }
  return json(Value::object({{"ret", 0}}));
}
