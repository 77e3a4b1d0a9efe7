#include "realm/Referral.h"

#include <algorithm>

#include "base/Text.h"

namespace {

constexpr int firstCode = 3007, thanks = 20;  // for each one who is brought

Value refused(const char* why) { return Value::object({{"ret", 1}, {"msg", why}}); }

// By the order in which accounts were made.
std::string codeOf(const Realm& realm, std::string_view account) {
  int code = firstCode;
  for (auto [name, other] : realm.state["accounts"].items()) {
    if (name == account) break;
    ++code;
  }
  return std::to_string(code);
}
Value friendsOf(Value account) {
  if (!account.has("referral"))
    account.set("referral", Value::object({{"earned", Value::list()}, {"paid", Value::list()}}));
  return account["referral"];
}
int sum(const Value& list, const char* field) {
  int all = 0;
  for (const Value& one : list) all += one[field].i();
  return all;
}

}  // namespace

Value referral(Realm& realm, const std::string& page, const std::string& account,
               const WebServer::Query& about) {
  constexpr const char* pages[] = {"myCode",   "cash",    "cashList", "withdrawList",
                                   "bindCode", "p2pBind", "withdraw"};
  if (std::ranges::find(pages, page) == std::end(pages)) return {};
  if (account.empty()) return Value::object({{"ret", 0}});  // nobody has signed in
  auto asked = [&](const char* key) {
    auto found = about.find(key);
    return found == about.end() ? std::string() : found->second;
  };
  Value mine = friendsOf(realm.account(account));
  const int earned = sum(mine["earned"], "cash"), left = earned - sum(mine["paid"], "money");
  const int64_t now = realm.wall() / 1000;
  Value answer = Value::object({{"ret", 0}});
  auto listed = [&](const char* list) { answer.set("list", Value::object({{"list", mine[list]}})); };

  if (page == "myCode") {
    answer.set("code", codeOf(realm, account));
    answer.set("top_codeid", mine["top"].i());
  } else if (page == "cash") {
    answer.set("info", Value::object({{"top_codeid", mine["top"].s()},
                                      {"cashback", earned},
                                      {"alipay", mine["to"].s()},
                                      {"balance", left}}));
  } else if (page == "cashList") {
    listed("earned");
  } else if (page == "withdrawList") {
    listed("paid");
  } else if (page == "bindCode") {
    if (mine.has("top")) return refused("已经有人带你来过了");
    for (auto [name, other] : realm.state["accounts"].items()) {
      if (codeOf(realm, name) != asked("code") || name == account) continue;
      mine.set("top", asked("code"));
      Value(friendsOf(other)["earned"])
          .push(Value::object(
              {{"type", 1}, {"nickname", asked("nickname")}, {"cash", thanks}, {"ltime", now}}));
      realm.changed();
      return answer;
    }
    return refused("没有这个邀请码");
  } else if (page == "p2pBind") {
    mine.set("to", asked("alipay"));
  } else if (page == "withdraw") {
    const int amount = Value(asked("transfer")).i();
    if (amount < 100 || amount > left) return refused("没有这么多可提");
    if (!mine["to"].b()) return refused("先填收款账号");
    Value(mine["paid"]).push(Value::object({{"money", amount}, {"ltime", now}}));
  }
  realm.changed();
  return answer;
}
