#include "net/P2PLogServer.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Loop.h"
#include "format/Json.h"
#include "net/MobileConfig.h"
#include "platform/OS.h"

namespace {
constexpr int often = 2000, patience = 10'000;  // milliseconds
constexpr size_t kept = 500;
}  // namespace

bool P2PLogServer::start(int port, bool onlyHere) {
  group_->received = on<&P2PLogServer::received>(this);
  if (!group_->join(port, onlyHere)) return false;
  Loop::timer.doLoop(often, on<&P2PLogServer::announce>(this));
  announce();
  return true;
}

std::string P2PLogServer::createMsg(const Value& data, Code code) const {
  return writeJson(
      Value::object({{"sender", id_}, {"data", Value::object({{"code", int(code)}, {"data", data}})}}));
}

void P2PLogServer::announce() {
  std::erase_if(users_, [](const User& one) { return Clock::now() - one.heard > patience; });
  Value info = Value::object(
      {{"name", OS::description() + " " + MobileConfig::applicationId}, {"isClient", isClient_}});
  group_->sendAll(createMsg(info, CODE_USER_INFO));
}

void P2PLogServer::send(const std::string& text) {
  if (texts_.size() == kept) texts_.pop_front();
  texts_.push_back(text);
  for (const User& one : users_)
    if (!one.isClient) group_->send(one.user, createMsg(text, CODE_TXT));
}

void P2PLogServer::received(const PeerSocket::Peer& from, std::string_view message) {
  Result<Value> read = readJson(message);
  if (!read || (*read)["sender"].s() == id_) return;
  const Value& told = (*read)["data"];
  auto user = std::ranges::find(users_, from, &User::user);
  if (told["code"].i() == CODE_TXT && user != users_.end()) addtxt(*user, told["data"].s());
  if (told["code"].i() != CODE_USER_INFO) return;
  User now{from, told["data"]["name"].s(), told["data"]["isClient"].b(), Clock::now()};
  if (user != users_.end()) return void(*user = now);
  users_.push_back(now);
  announce();
  if (now.isClient) return;
  for (const std::string& text : texts_) group_->send(from, createMsg(text, CODE_TXT));
}
